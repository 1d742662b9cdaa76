/*
 * Ties the window's Bible requests to the functions that answer them. Each handler drops the
 * sender and hands on the other arguments in their order, so the parameters of the lookup
 * functions are also those of the requests.
 */
import { BOOKS } from "../../shared/bible/books";
import { createIpcHandler } from "../frame/ipc";
import { listAvailableTranslations } from "./translations";
import { listAllVerses, lookupChapter, lookupVerse, lookupVerseRange } from "./verses";

/** Nothing is loaded here: the first request that needs a translation reads its file. */
export function registerBibleHandlers(): void {
  createIpcHandler("bible:list-books", () => BOOKS);
  // Can be passed as it is, because it takes no arguments and ignores the sender.
  createIpcHandler("bible:list-translations", listAvailableTranslations);
  createIpcHandler("bible:get-verse", (_sender, ...verse) => lookupVerse(...verse));
  createIpcHandler("bible:get-chapter", (_sender, ...chapter) => lookupChapter(...chapter));
  createIpcHandler("bible:get-verse-range", (_sender, ...range) => lookupVerseRange(...range));
  createIpcHandler("bible:get-all-verses", (_sender, ...wanted) => listAllVerses(...wanted));
}
