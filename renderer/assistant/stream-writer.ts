import type { AiChatEvent } from "../../shared/ai/chat";
import { withPlainLineEnds } from "../../shared/line-ends";
import { isSamePath, joinPath } from "../../shared/paths";
import type { TabPath } from "../../shared/workspace";
import { extractStringField } from "./partial-json";

/** Characters typed in each frame when few are waiting. */
const DEFAULT_BASE = 2;
const DEFAULT_MAX = 8;
/** So many waiting characters add one to each frame. */
const DEFAULT_ACCEL = 80;
/** The tools whose arguments are typed while they arrive. */
const STREAMABLE_TOOLS = ["append_to_note", "edit_note"];

/** The editor that the writer types in. Each is also told for which call. */
interface StreamWriterDeps {
  /** The note that the focused pane lets one write in; `null` where there is none. */
  getActivePath(callId: string): TabPath | null;
  getContent(callId: string): string;
  appendText(text: string, callId: string): void;
  replaceRange(from: number, to: number, text: string, callId: string): void;
  scheduleFrame(run: () => void, callId: string): void;
}

interface StreamWriterOptions {
  studyRoot: string | null;
  baseCharsPerFrame?: number;
  maxCharsPerFrame?: number;
  accelDenominator?: number;
}

export interface StreamWriter {
  onEvent(event: AiChatEvent): void;
}

interface AnyCall {
  /** The note's path, once the model has written it. */
  resolvedAbs: TabPath | null;
  /** Whether one was writing in that note at that moment. Else the call is never shown. */
  matchesActive: boolean;
  /** What has arrived and is still to be typed. */
  pending: string;
  /** Whether a frame is on its way. */
  draining: boolean;
}

interface AppendCall extends AnyCall {
  kind: "append";
  /** How much of the text is typed or waits for it. */
  bytesStreamed: number;
  separatorEmitted: boolean;
}

interface EditCall extends AnyCall {
  kind: "edit";
  /** Whether it is never shown, as nobody can tell where its text belongs. */
  abandoned: boolean;
  originalOldString: string | null;
  /** Where it types; `null` when that is not known yet, or has changed under its hands. */
  ghost: { from: number; to: number } | null;
  streamedSoFar: string;
}

type StreamCall = AppendCall | EditCall;

/**
 * Types in the open note what the model is writing for it, a few characters a frame, while the call
 * that will really write it is still on its way.
 */
export function createStreamWriter(
  deps: StreamWriterDeps,
  {
    studyRoot,
    baseCharsPerFrame = DEFAULT_BASE,
    maxCharsPerFrame = DEFAULT_MAX,
    accelDenominator = DEFAULT_ACCEL,
  }: StreamWriterOptions,
): StreamWriter {
  const calls = new Map<string, StreamCall>();

  const isActive = ({ resolvedAbs }: StreamCall, callId: string) => {
    const activePath = deps.getActivePath(callId);
    if (resolvedAbs === null || activePath === null) return false;
    return isSamePath(activePath.normalize(), resolvedAbs.normalize()); // one may come from a Mac
  };

  /** Whether the call's text still stands where it was typed, or the old one where it begins. */
  const isGhostIntact = ({ ghost, streamedSoFar, originalOldString }: EditCall, callId: string) =>
    ghost !== null &&
    deps.getContent(callId).slice(ghost.from, ghost.to) === (streamedSoFar || originalOldString);

  const write = (call: StreamCall, callId: string, text: string) => {
    if (call.kind === "append") {
      deps.appendText(text, callId);
    } else if (call.ghost) {
      const { from, to } = call.ghost;
      call.streamedSoFar += text;
      call.ghost = { from, to: from + call.streamedSoFar.length };
      deps.replaceRange(from, to, call.streamedSoFar, callId);
    }
  };

  /** What is dropped comes again with the model's next words. */
  const dropPending = (call: StreamCall) => {
    if (call.kind === "append") call.bytesStreamed -= call.pending.length;
    call.pending = "";
  };

  const drain = (callId: string) => {
    const call = calls.get(callId);
    if (!call) return;
    call.draining = false;
    if (call.pending === "") return;
    if (!isActive(call, callId)) return dropPending(call);
    if (call.kind === "edit" && !isGhostIntact(call, callId)) {
      call.ghost = null; // the person's words stand there
      return dropPending(call);
    }
    const size = Math.min(
      maxCharsPerFrame,
      baseCharsPerFrame + Math.floor(call.pending.length / accelDenominator),
    );
    const chunk = takeWhole(call.pending, size);
    call.pending = call.pending.slice(chunk.length);
    write(call, callId, chunk);
    ensureDraining(call, callId);
  };

  const ensureDraining = (call: StreamCall, callId: string) => {
    if (call.draining) return;
    call.draining = true;
    deps.scheduleFrame(() => drain(callId), callId);
  };

  /** Returns whether the call's note is known, and the one that was open then. */
  const findNote = (call: StreamCall, callId: string, args: string) => {
    if (call.resolvedAbs === null) {
      const path = extractStringField(args, "path", true);
      if (!path || studyRoot === null) return false;
      call.resolvedAbs = joinPath(studyRoot, path.replace(/^\/+/, ""));
      call.matchesActive = isActive(call, callId);
    }
    return call.matchesActive;
  };

  const handleAppendDelta = (call: AppendCall, callId: string, args: string) => {
    if (!findNote(call, callId, args)) return;
    const body = readGrowing(args, "body");
    if (body === null) return;
    if (!call.separatorEmitted) {
      if (!isActive(call, callId)) return;
      call.separatorEmitted = true;
      if (deps.getContent(callId).trim() !== "") deps.appendText("\n\n", callId);
    }
    takeNews(call, callId, body.slice(call.bytesStreamed));
  };

  const handleEditDelta = (call: EditCall, callId: string, args: string) => {
    if (call.abandoned || !findNote(call, callId, args)) return;
    if (call.originalOldString === null) {
      const oldString = extractStringField(args, "old_string", true);
      if (oldString === null) return;
      const passage = withPlainLineEnds(oldString);
      const content = deps.getContent(callId);
      const from = content.indexOf(passage);
      const to = from + passage.length;
      call.abandoned = from < 0 || content.includes(passage, to);
      if (call.abandoned) return;
      call.originalOldString = passage;
      call.ghost = { from, to };
    }
    const newString = readGrowing(args, "new_string");
    if (newString === null) return;
    takeNews(call, callId, newString.slice(call.streamedSoFar.length + call.pending.length));
  };

  const takeNews = (call: StreamCall, callId: string, news: string) => {
    if (news === "") return;
    if (call.kind === "append") call.bytesStreamed += news.length;
    call.pending += news;
    ensureDraining(call, callId);
  };

  const flushPendingNow = (call: StreamCall, callId: string) => {
    if (call.pending === "" || !isActive(call, callId)) return;
    if (call.kind === "append" || isGhostIntact(call, callId)) write(call, callId, call.pending);
  };

  const revertEditGhost = (call: StreamCall, callId: string) => {
    if (call.kind !== "edit" || call.streamedSoFar === "" || !call.ghost) return;
    if (!isActive(call, callId) || !isGhostIntact(call, callId)) return;
    deps.replaceRange(call.ghost.from, call.ghost.to, call.originalOldString ?? "", callId);
  };

  const handleResult = (callId: string, ok: boolean) => {
    const call = calls.get(callId);
    if (!call) return;
    if (ok || call.kind === "append") flushPendingNow(call, callId);
    else revertEditGhost(call, callId);
    calls.delete(callId);
  };

  const abortAll = () => {
    for (const [callId, call] of calls) revertEditGhost(call, callId);
    calls.clear();
  };

  return {
    onEvent(event) {
      if (event.kind === "tool-call-result") {
        handleResult(event.callId, event.ok);
      } else if (event.kind === "done") {
        if (event.stopReason === "cancelled" || event.stopReason === "error") abortAll();
      } else if (event.kind === "tool-call-arg-delta" && STREAMABLE_TOOLS.includes(event.name)) {
        if (studyRoot === null) return;
        const { callId, name, args } = event;
        const call = calls.get(callId) ?? (name === "edit_note" ? newEdit() : newAppend());
        calls.set(callId, call);
        if (call.kind === "edit") handleEditDelta(call, callId, args);
        else handleAppendDelta(call, callId, args);
      }
    },
  };
}

const NEW_CALL = { resolvedAbs: null, matchesActive: false, pending: "", draining: false };

function newAppend(): AppendCall {
  return { ...NEW_CALL, kind: "append", bytesStreamed: 0, separatorEmitted: false };
}

function newEdit(): EditCall {
  return {
    ...NEW_CALL,
    kind: "edit",
    abandoned: false,
    originalOldString: null,
    ghost: null,
    streamedSoFar: "",
  };
}

const FIRST_HALF_RE = /[\uD800-\uDBFF]$/;

/** The beginning of a text, never with half a character: it may be the last that is typed. */
function takeWhole(text: string, length: number): string {
  const beginning = text.slice(0, length);
  return FIRST_HALF_RE.test(beginning) ? text.slice(0, length + 1) : beginning;
}

/** What has arrived of a field that still grows, as the editor counts it. */
function readGrowing(args: string, name: string): string | null {
  const value = extractStringField(args, name, false);
  return value === null ? null : withPlainLineEnds(value).replace(FIRST_HALF_RE, "");
}
