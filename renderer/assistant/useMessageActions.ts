import { useCallback, useMemo, useRef, useState } from "react";
import type { BibleVerse, TranslationInfo, VerseRef } from "../../shared/bible/records";
import { api } from "../api";
import type { ChatAction } from "./ChatActionMenu";
import { describeResult, type InsertionResult, type NoteInsertionService } from "./note-insertion";

const STATUS_MS = 1800;

/**
 * What can be done with the texts of a chat, and how the last action on each message has ended, which
 * shows for a moment.
 */
export function useMessageActions(
  notes: NoteInsertionService,
  translationId: string,
  translations: readonly TranslationInfo[],
) {
  const [statuses, setStatuses] = useState<ReadonlyMap<string, string>>(new Map());
  const timers = useRef(new Map<string, ReturnType<typeof setTimeout>>());
  const flashStatus = useCallback((messageId: string, text: string) => {
    clearTimeout(timers.current.get(messageId));
    setStatuses((shown) => new Map(shown).set(messageId, text));
    const hide = () =>
      setStatuses((shown) => new Map(Array.from(shown).filter(([id]) => id !== messageId)));
    timers.current.set(messageId, setTimeout(hide, STATUS_MS));
  }, []);

  const builders = useMemo(() => {
    const copy = async (id: string, text: string) =>
      flashStatus(id, (await notes.copy(text)) ? "Copied ✓" : "Copy failed");
    const put = async (id: string, verb: string, result: Promise<InsertionResult>) =>
      flashStatus(id, describeResult(await result, verb));

    const id = translationId || "kjv";
    async function withVerses(
      messageId: string,
      ref: VerseRef,
      act: (verses: BibleVerse[]) => Promise<void>,
    ): Promise<void> {
      let verses: BibleVerse[];
      try {
        verses = await api.bible.getVerseRange(ref, id);
      } catch (error) {
        flashStatus(messageId, (error instanceof Error && error.message) || "Lookup failed");
        return;
      }
      await act(verses);
    }
    const label = translations.find((known) => known.id === id)?.abbrev ?? id.toUpperCase();

    return {
      buildTextActions: (messageId: string, readText: () => string): ChatAction[] => [
        {
          id: "copy",
          label: "Copy",
          hint: "Copy to clipboard",
          onSelect: () => copy(messageId, readText()),
        },
        {
          id: "insert",
          label: "Insert",
          hint: "Insert at cursor in the active note",
          onSelect: () => put(messageId, "Inserted", notes.insertAtCursor(readText())),
        },
        {
          id: "quote",
          label: "Quote",
          hint: "Insert as a markdown blockquote",
          onSelect: () => put(messageId, "Quoted", notes.insertAsQuote(readText())),
        },
        {
          id: "highlight",
          label: "Highlight",
          hint: "Wrap as ==highlight== in the note",
          onSelect: () => put(messageId, "Highlighted", notes.insertAsHighlight(readText())),
        },
        {
          id: "append",
          label: "Append",
          hint: "Append to the end of the active note",
          onSelect: () => put(messageId, "Appended", notes.appendToActiveNote(readText())),
        },
      ],
      buildRefActions: (messageId: string, ref: VerseRef, displayText: string): ChatAction[] => [
        {
          id: "copy-ref",
          label: "Copy ref",
          hint: `Copy "${displayText}"`,
          onSelect: () => copy(messageId, displayText),
        },
        {
          id: "copy-text",
          label: "Copy text",
          hint: "Copy the verse text",
          onSelect: () =>
            withVerses(messageId, ref, (verses) =>
              copy(messageId, verses.map(({ text }) => text.trim()).join(" ")),
            ),
        },
        {
          id: "insert-quote",
          label: "Insert verse",
          hint: "Insert the full verse text as a blockquote",
          onSelect: () =>
            withVerses(messageId, ref, (verses) =>
              put(messageId, "Inserted", notes.insertVerse(ref, verses, label)),
            ),
        },
        {
          id: "insert-link",
          label: "Insert link",
          hint: "Insert as a [[wikilink]]",
          onSelect: () => put(messageId, "Linked", notes.insertAtCursor(`[[${displayText}]]`)),
        },
      ],
    };
  }, [notes, translationId, translations, flashStatus]);
  return { statuses, ...builders };
}
