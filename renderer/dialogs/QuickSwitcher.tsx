import { foldLetters } from "../../shared/fold-letters";
import { nameKey } from "../../shared/name-key";
import { stripMarkdownExt, toFileName } from "../../shared/paths";
import type { StudyTreeNode } from "../../shared/study";
import { defaultFilter } from "./default-filter";
import { FOLDED_SHARE } from "./fuzzy-match";
import { SuggestModal } from "./SuggestModal";

interface QuickSwitcherProps {
  open: boolean;
  files: readonly StudyTreeNode[];
  onOpenFile: (path: string) => void;
  onClose: () => void;
}

/** Finds a note by its name or its path. */
export function QuickSwitcher({ open, files, onOpenFile, onClose }: QuickSwitcherProps) {
  return (
    <SuggestModal
      open={open}
      placeholder="Go to file…"
      items={files}
      getKey={pathOf}
      getLabel={nameOf}
      getDescription={pathOf}
      filter={scoreFile}
      emptyText="No matching files"
      onPick={({ path }) => onOpenFile(path)}
      onClose={onClose}
    />
  );
}

const pathOf = ({ path }: StudyTreeNode) => path;
const nameOf = ({ name }: StudyTreeNode) => stripMarkdownExt(name);

/** More than a name gets that goes on. */
const EXACT_NAME = 1000;

/** Put together once, as every letter typed looks at all of them. */
const searchTexts = new WeakMap<StudyTreeNode, { text: string; folded: string }>();

function scoreFile(query: string, file: StudyTreeNode): number {
  // A title has signs that no file's name holds: "Grace: what it is".
  const title = toFileName(query);
  if (nameKey(nameOf(file)) === nameKey(title)) return EXACT_NAME;
  const { text, folded } = searchTexts.get(file) ?? readSearchTexts(file);
  const score = defaultFilter(query, file, () => text);
  if (score > 0) return score;
  const scoreFolded = (typed: string) => defaultFilter(foldLetters(typed), file, () => folded);
  return (scoreFolded(query) || scoreFolded(title || query)) * FOLDED_SHARE;
}

function readSearchTexts(file: StudyTreeNode): { text: string; folded: string } {
  const text = nameKey(`${nameOf(file)} ${file.path}`);
  const texts = { text, folded: foldLetters(text) };
  searchTexts.set(file, texts);
  return texts;
}
