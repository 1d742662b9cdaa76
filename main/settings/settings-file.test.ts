/*
 * Checks how the text of a settings file becomes a full record, without touching the disk. One
 * table holds texts that are accepted, each with what it changes against the defaults; the other
 * holds texts for which the parser must answer `null`. Both go through the same merge with the
 * defaults and the same final check.
 */
import { expect, test } from "vitest";
import { DEFAULT_HOTKEYS, defaultSettings } from "../../shared/settings";
import { parseSettings } from "./settings-file";

const defaults = defaultSettings();
/**
 * Takes the version out, so that a row can show it being filled in from the defaults.
 */
const { version: _version, ...withoutVersion } = defaults;
const key = { id: "6f0c", label: "Home", addedAt: 1_700_000_000_000 };
const openai = { enabled: true, baseUrl: "https://ai.example", credentials: [key] };
const model = {
  id: "hf:someone/model/a.gguf",
  url: "https://hub.example/a.gguf",
  filename: "a.gguf",
  displayName: "A",
  quantLabel: "Q4_K_M",
  sizeBytes: 4e9,
  defaultContext: 8192,
  nativeContextMax: 32768,
  source: "huggingface",
  addedAt: 1_700_000_000_000,
};

// The third value of a row replaces whole top-level keys of the defaults. A row that changes one
// hotkey therefore has to spell out the default ones too, while `{}` means that plain defaults
// come out.
test.each([
  ["an empty record", {}, {}],
  [
    "a file from before the format had a number",
    { ...withoutVersion, theme: "light" },
    { theme: "light" },
  ],
  ["a file that lacks newer keys", { version: 1, editorFontSize: 18 }, { editorFontSize: 18 }],
  ["a key of a newer version", { ...defaults, paperColor: "sand" }, { paperColor: "sand" }],
  [
    "one hotkey, which wins over its default",
    { hotkeys: { "palette:open": "Mod+O" } },
    { hotkeys: { ...DEFAULT_HOTKEYS, "palette:open": "Mod+O" } },
  ],
  ["no hotkeys at all", { hotkeys: null }, {}],
  [
    "AI settings without providers",
    { ai: { defaultProvider: "openai" } },
    { ai: { defaultProvider: "openai", providers: {} } },
  ],
  [
    "a provider with its keys",
    { ai: { providers: { openai } } },
    { ai: { defaultProvider: "llama", providers: { openai } } },
  ],
  ["AI settings that are none", { ai: "llama", theme: "system" }, { theme: "system" }],
  ["a model from the hub", { llamaCustomModels: [model] }, { llamaCustomModels: [model] }],
])("reads %s", (_name, stored, changed) => {
  expect(parseSettings(JSON.stringify(stored))).toEqual({ ...defaults, ...changed });
});

// Missing keys are filled in, so a short record fails only for the value it shows. A key that is
// there with `null` is not missing: `editorFontSize: null` overrides the default and is refused.
// The empty list has to be stopped before the merge, since spreading it would add nothing and
// leave valid defaults.
test.each([
  ["no text", ""],
  ["half a file", JSON.stringify(defaults).slice(0, 200)],
  ["a list", "[]"],
  ["another format", { version: 2 }],
  ["an unknown theme", { theme: "blue" }],
  ["a size without a value", { editorFontSize: null }],
  ["a frame rate that no recorder offers", { videoRecordingFrameRate: 25 }],
  ["a folder without a path", { newNoteLocation: { mode: "specified" } }],
  ["hotkeys that are a text", { hotkeys: "Mod+N" }],
  ["a hotkey that is no text", { hotkeys: { "palette:open": 7 } }],
  ["a context of no tokens", { llamaContextOverrides: { tiny: 0 } }],
  ["a model without an id", { llamaCustomModels: [{ ...model, id: "" }] }],
  ["a list of providers", { ai: { providers: [openai] } }],
  [
    "a provider with an empty address",
    { ai: { providers: { openai: { ...openai, baseUrl: null } } } },
  ],
  ["a provider without its list of keys", { ai: { providers: { openai: { enabled: true } } } }],
  [
    "a key without a date",
    { ai: { providers: { openai: { ...openai, credentials: [{ id: "6f0c", label: "Home" }] } } } },
  ],
])("refuses %s", (_name, stored) => {
  // Strings go in as they are, because quoting them would turn half a file into valid JSON.
  expect(parseSettings(typeof stored === "string" ? stored : JSON.stringify(stored))).toBeNull();
});
