import { foldLetters } from "../../shared/fold-letters";
import { extractQueryGroups, listSpellings } from "../notes/search-query";

/** One part of a Scripture query, as the graph shows it: "grace, living water" has two. */
export interface SearchTermGroup {
  /** As typed, without quotes around it. */
  label: string;
  /** Its words in lower case. */
  terms: string[];
  /** The node of the group. */
  termId: string;
  /** The nodes that its words would have alone. */
  tokenTermIds: string[];
}

/** The groups of a query. Where it has none, each of the fallback terms is one. */
export function bibleSearchQueryGraphGroups(
  query: string,
  fallbackTerms: readonly string[] = [],
): SearchTermGroup[] {
  const groups = extractQueryGroups(query).map(({ raw, terms }) => ({
    label: stripSearchQueryGroupQuotes(raw),
    terms,
  }));
  const found =
    groups.length > 0 ? groups : fallbackTerms.map((term) => ({ label: term, terms: [term] }));
  return found
    .filter(({ label, terms }) => label !== "" && terms.length > 0)
    .map(({ label, terms }) => ({
      label,
      terms,
      termId: bibleSearchTermNodeId(label),
      tokenTermIds: terms.map(bibleSearchTermNodeId),
    }));
}

function bibleSearchTermNodeId(label: string): string {
  return `term:${label.toLowerCase()}`;
}

/** Whether a text with folded letters holds a term, as a word or within one. */
export function holdsTerm(foldedText: string, term: string): boolean {
  return listSpellings(foldLetters(term)).some((spelling) => foldedText.includes(spelling));
}

/** Whether a text with folded letters holds all words of a group. */
export function holdsGroup(foldedText: string, { terms }: Pick<SearchTermGroup, "terms">): boolean {
  return terms.every((term) => holdsTerm(foldedText, term));
}

function stripSearchQueryGroupQuotes(raw: string): string {
  const isQuoted = /^(".*"|'.*'|[“„].*[”“])$/s.test(raw);
  return isQuoted ? raw.slice(1, -1).trim() : raw;
}
