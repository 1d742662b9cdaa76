import type { SettingRow } from "./rows";

export interface SettingsTab {
  id: string;
  /** In the rail and in the header. */
  label: string;
  /** The pane's own title, when it is another one. */
  title?: string;
  section: keyof typeof SECTION_LABELS;
  /** What the pane is about. */
  lede?: string;
  /** Its settings. Some panes have a component of their own, which shows more. */
  rows?: readonly SettingRow[];
}

/** In the order of the rail. */
export const SECTION_LABELS = { workspace: "Workspace", surface: "Surfaces", meta: "System" };

/** The panes of the settings, in the order of the rail. */
export const TABS = [
  {
    id: "general",
    label: "General",
    section: "workspace",
    lede: "Global editor behavior — applies everywhere text is typed.",
    rows: [
      {
        label: "Source mode",
        description: "Edit raw markdown instead of the rendered live-preview view.",
        control: { kind: "switch", setting: "sourceMode" },
      },
      {
        label: "Smart typography",
        description:
          "Automatically convert -- to —, ... to …, and straight quotes to curly quotes while typing.",
        control: { kind: "switch", setting: "smartTypography" },
      },
      {
        label: "Spell check",
        description: "Enable the browser's native spell checker in the editor.",
        control: { kind: "switch", setting: "spellcheck" },
      },
      {
        label: "Show line numbers",
        description: "Display a line-number gutter in the editor.",
        control: { kind: "switch", setting: "showLineNumbers" },
      },
    ],
  },
  {
    id: "editor",
    label: "Editor",
    section: "workspace",
    lede: "How your text reads while you work.",
    rows: [
      {
        label: "Font size",
        description: "Base text size used in the markdown editor.",
        control: {
          kind: "number",
          setting: "editorFontSize",
          min: 10,
          max: 28,
          step: 1,
          suffix: "px",
        },
      },
      {
        label: "Line height",
        description: "Multiplier applied to the font size for vertical rhythm.",
        control: { kind: "number", setting: "editorLineHeight", min: 1.1, max: 2.4, step: 0.05 },
      },
    ],
  },
  {
    id: "files",
    label: "Files & Folders",
    section: "workspace",
    lede: "Where new notes land and how the file tree behaves.",
    rows: [
      {
        label: "Default location for new notes",
        description: "Where newly created notes are placed inside the study.",
        control: {
          kind: "location",
          setting: "newNoteLocation",
          name: "New note location",
          placeholder: "folder/subfolder",
        },
      },
      {
        label: "Default location for new attachments",
        description: "Where pasted or dropped images and other attachments are written.",
        control: {
          kind: "location",
          setting: "newAttachmentLocation",
          name: "New attachment location",
          placeholder: "attachments",
        },
      },
      {
        label: "Confirm before delete",
        description: "Ask for confirmation before moving a file or folder to trash.",
        control: { kind: "switch", setting: "confirmBeforeDelete" },
      },
      {
        label: "Show hidden files",
        description:
          "Reveal files and folders whose names begin with a dot. The app's own .quillmarsh/ folder is always shown.",
        control: { kind: "switch", setting: "showHiddenFiles" },
      },
      {
        label: "Excluded files",
        description: "Comma-separated glob patterns. Matching paths are hidden from the file tree.",
        control: {
          kind: "text",
          setting: "excludedPaths",
          name: "Excluded paths",
          placeholder: "e.g. *.tmp, drafts/**",
          width: 260,
          mono: true,
        },
      },
      {
        label: "Maximum recent files",
        description: "Maximum number of recently opened files to track in the recent files list.",
        control: {
          kind: "number",
          setting: "maxRecentFiles",
          min: 5,
          max: 100,
          step: 5,
          suffix: "files",
        },
      },
    ],
  },
  {
    id: "appearance",
    label: "Appearance",
    section: "surface",
    lede: "The palette the app wears when you open it.",
    rows: [
      {
        label: "Theme",
        description: "Choose between light, dark, or follow the system setting.",
        control: {
          kind: "choice",
          setting: "theme",
          options: [
            { value: "dark", label: "Dark" },
            { value: "light", label: "Light" },
            { value: "system", label: "Match system" },
          ],
        },
      },
    ],
  },
  {
    id: "bible",
    label: "Bible Reader",
    section: "surface",
    lede: "The way Scripture looks on the page.",
    rows: [
      {
        label: "Font size",
        description: "Bible text font size in pixels.",
        control: {
          kind: "number",
          setting: "bibleFontSize",
          min: 10,
          max: 32,
          step: 1,
          suffix: "px",
        },
      },
      {
        label: "Line height",
        description: "Line height multiplier for Bible text.",
        control: { kind: "number", setting: "bibleLineHeight", min: 1.1, max: 2.4, step: 0.05 },
      },
      {
        label: "Show verse numbers",
        description: "Display verse numbers in the Bible reader.",
        control: { kind: "switch", setting: "showVerseNumbers" },
      },
      {
        label: "Show topic verse highlights",
        description: "Highlight verses that are referenced in the active topic's member notes.",
        control: { kind: "switch", setting: "showTopicVerseHighlights" },
      },
      {
        label: "Default Bible translation",
        description:
          "The default translation used by the verse popover and new Bible tabs. Install more translations from the Library.",
        control: { kind: "translation" },
      },
    ],
  },
  {
    id: "graph",
    label: "Graph View",
    section: "surface",
    lede: "How the web of your notes is drawn.",
    rows: [
      {
        label: "Link distance",
        description: "Number of degrees of connections to show from the selected node.",
        control: {
          kind: "number",
          setting: "graphLinkDistance",
          min: 1,
          max: 5,
          step: 1,
          suffix: "degrees",
        },
      },
      {
        label: "Minimum node degree",
        description: "Only show nodes with at least this many connections in the full graph view.",
        control: {
          kind: "number",
          setting: "graphMinNodeDegree",
          min: 0,
          max: 10,
          step: 1,
          suffix: "connections",
        },
      },
      {
        label: "Enable physics animation",
        description: "Animate the graph layout using force-directed physics.",
        control: { kind: "switch", setting: "graphPhysicsEnabled", name: "Enable graph physics" },
      },
      {
        label: "Show topic colors",
        description: "Color graph nodes based on their topic membership.",
        control: {
          kind: "switch",
          setting: "graphShowTopicColors",
          name: "Show topic colors in graph",
        },
      },
    ],
  },
  {
    id: "topics",
    label: "Topics",
    section: "surface",
    lede: "How verses and notes cluster around ideas.",
    rows: [
      {
        label: "Auto-generate topic colors",
        description: "Automatically assign a consistent color to each topic on first use.",
        control: { kind: "switch", setting: "autoGenerateTopicColors" },
      },
      {
        label: "Show verse ribbons",
        description:
          "Display colored ribbons in the Bible reader margin for verses referenced by the active topic.",
        control: { kind: "switch", setting: "showVerseRibbons" },
      },
      {
        label: "Topic overview verse limit",
        description: "Maximum number of verses to show in topic overview excerpts.",
        control: {
          kind: "number",
          setting: "topicOverviewVerseLimit",
          min: 10,
          max: 200,
          step: 10,
          suffix: "verses",
        },
      },
    ],
  },
  {
    id: "composer",
    label: "Note Composer",
    section: "surface",
    lede: "The writing experience itself — templates, autosave, autocomplete.",
    rows: [
      {
        label: "Default note template",
        description: "Template to apply when creating new notes. Leave empty for no template.",
        control: {
          kind: "text",
          setting: "defaultNoteTemplate",
          placeholder: "e.g. Note Template.md",
          width: 260,
          mono: true,
        },
      },
      {
        label: "Verse reference autocomplete",
        description:
          "Show autocomplete suggestions for Bible references (e.g., typing Gen suggests Genesis).",
        control: { kind: "switch", setting: "verseAutocomplete", name: "Verse autocomplete" },
      },
      {
        label: "Save debounce delay",
        description: "Delay before auto-saving notes while typing.",
        control: {
          kind: "number",
          setting: "saveDebounceMs",
          min: 100,
          max: 2000,
          step: 100,
          suffix: "ms",
        },
      },
    ],
  },
  {
    id: "recording",
    label: "Recording",
    section: "surface",
    lede: "Audio and video capture — format, quality, and where the files land in your vault.",
    rows: [
      {
        subheading: "Audio",
        label: "Save location",
        description: "Folder where new voice recordings are written.",
        control: {
          kind: "location",
          setting: "audioRecordingLocation",
          name: "Audio recording location",
          placeholder: "recordings",
        },
      },
      {
        label: "Filename prefix",
        description:
          "Each file is named “Prefix YYYYMMDDHHmmss.ext”. Use something like “Sermon” or “Voice memo” if you prefer.",
        control: {
          kind: "text",
          setting: "audioRecordingPrefix",
          name: "Audio recording filename prefix",
          placeholder: "Recording",
          width: 200,
        },
      },
      {
        label: "Format",
        description:
          "Best quality keeps files small (WebM / Opus). Most compatible writes MP4 so recordings play on any device you send them to.",
        control: {
          kind: "choice",
          setting: "audioRecordingFormat",
          options: [
            { value: "auto", label: "Best quality" },
            { value: "compatible", label: "Most compatible" },
          ],
        },
      },
      {
        subheading: "Video",
        label: "Save location",
        description: "Folder where new video recordings are written.",
        control: {
          kind: "location",
          setting: "videoRecordingLocation",
          name: "Video recording location",
          placeholder: "recordings",
        },
      },
      {
        label: "Filename prefix",
        description: "Prefix placed before the timestamp in saved video filenames.",
        control: {
          kind: "text",
          setting: "videoRecordingPrefix",
          name: "Video recording filename prefix",
          placeholder: "Video Recording",
          width: 200,
        },
      },
      {
        label: "Resolution",
        description:
          "Higher resolutions produce sharper video but larger files. 720p is a good default for screen-sized playback.",
        control: {
          kind: "choice",
          setting: "videoRecordingResolution",
          options: [
            { value: "480p", label: "480p — small" },
            { value: "720p", label: "720p — standard" },
            { value: "1080p", label: "1080p — high" },
          ],
        },
      },
      {
        label: "Frame rate",
        description:
          "30 fps suits most recording. 24 fps gives a film-like cadence; 60 fps captures motion more smoothly.",
        control: {
          kind: "choice",
          setting: "videoRecordingFrameRate",
          options: [
            { value: 24, label: "24 fps" },
            { value: 30, label: "30 fps" },
            { value: 60, label: "60 fps" },
          ],
        },
      },
      {
        label: "Format",
        description:
          "Best quality uses WebM / VP9. Most compatible writes MP4 so the file plays in QuickTime, iOS, and anywhere else.",
        control: {
          kind: "choice",
          setting: "videoRecordingFormat",
          options: [
            { value: "auto", label: "Best quality" },
            { value: "compatible", label: "Most compatible" },
          ],
        },
      },
      {
        subheading: "Microphone",
        label: "Echo cancellation",
        description:
          "Removes echo from speakers picked up by the microphone. Turn off when recording music or voice with effects.",
        control: { kind: "switch", setting: "recordingEchoCancellation" },
      },
      {
        label: "Noise suppression",
        description:
          "Filters background noise (fans, traffic) in real time. Turn off if you need the raw room sound.",
        control: { kind: "switch", setting: "recordingNoiseSuppression" },
      },
      {
        label: "Auto-gain control",
        description:
          "Automatically raises or lowers input volume to keep levels steady. Turn off if you’ve set gain manually.",
        control: { kind: "switch", setting: "recordingAutoGain" },
      },
    ],
  },
  {
    id: "transcription",
    label: "Voice transcription",
    section: "surface",
    lede: "Turn audio recordings into text. The engine runs entirely on your Mac — no audio leaves your device.",
    rows: [
      {
        label: "Default language",
        description:
          "Setting a language when you know it makes runs faster and slightly more accurate. Auto detects from the audio.",
        control: {
          kind: "choice",
          setting: "transcriptionLanguage",
          options: [
            { value: "auto", label: "Auto-detect" },
            { value: "en", label: "English" },
            { value: "es", label: "Spanish" },
            { value: "fr", label: "French" },
            { value: "de", label: "German" },
            { value: "pt", label: "Portuguese" },
            { value: "it", label: "Italian" },
            { value: "pl", label: "Polish" },
            { value: "ru", label: "Russian" },
            { value: "ja", label: "Japanese" },
            { value: "zh", label: "Chinese" },
            { value: "ko", label: "Korean" },
            { value: "tl", label: "Tagalog" },
          ],
        },
      },
      {
        subheading: "Behavior",
        label: "Auto-transcribe new recordings",
        description:
          "When on, every saved recording is transcribed in the background. Off by default — runs on demand from the right-click menu.",
        control: { kind: "switch", setting: "transcriptionAutoRun" },
      },
      {
        label: "Transcript placement",
        description: "Where the transcribed text lands relative to the audio embed.",
        control: {
          kind: "choice",
          setting: "transcriptionPlacement",
          options: [
            { value: "callout-below", label: "Callout below audio" },
            { value: "sidecar-md", label: "Sidecar .md file" },
            { value: "replace-embed", label: "Replace audio with text" },
          ],
        },
      },
      {
        label: "Show timestamps",
        description: "Prefix each transcript line with the timestamp of that segment.",
        control: {
          kind: "switch",
          setting: "transcriptionShowTimestamps",
          name: "Show timestamps in transcript",
        },
      },
    ],
  },
  {
    id: "ai",
    label: "AI",
    title: "AI (offline)",
    section: "surface",
    lede: "Run an AI assistant entirely on your Mac. The model loads from disk on first use; nothing you write or ask leaves your device.",
    rows: [
      {
        subheading: "Engine",
        label: "Resource mode",
        description:
          "How local AI uses GPU and memory. Auto-fit prefers device offload while letting llama.cpp stay inside available memory.",
        control: {
          kind: "choice",
          setting: "aiLocalResourceMode",
          options: [
            { value: "auto-fit", label: "Auto-fit safe" },
            { value: "max-offload", label: "Max offload" },
            { value: "manual", label: "Manual controls" },
          ],
        },
      },
    ],
  },
  {
    id: "hotkeys",
    label: "Hotkeys",
    section: "meta",
    lede: "Click a row's combo, then press a key to rebind. Escape cancels.",
  },
  { id: "about", label: "About", section: "meta" },
] as const satisfies readonly SettingsTab[];
