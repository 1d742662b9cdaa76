import picomatch from "picomatch/posix";
import { relativePath } from "../../shared/paths";
import type { StudyTreeNode } from "../../shared/study";

/** Whether a path of the study is one that the person doesn't want to see in lists. */
export type PathTest = (path: string) => boolean;

/**
 * Reads patterns as one writes them: "*.tmp, drafts/**"; `null` when there are none. One without a
 * slash counts in every folder, and what is in an excluded folder goes with it.
 */
export function makeExclusion(patterns: string, studyPath: string): PathTest | null {
  const tests = patterns
    .normalize("NFC")
    .split(/,(?![^{}]*\})/) // not within "{a,b}"
    .map((pattern) => pattern.trim().replace(/^\.?\/|\/$/g, ""))
    .filter((pattern) => pattern !== "")
    .map(readPattern);
  if (tests.length === 0) return null;

  const known = new Map([["", false]]);
  function isExcluded(path: string): boolean {
    const before = known.get(path);
    if (before !== undefined) return before;
    const nameAt = path.lastIndexOf("/") + 1;
    const name = path.slice(nameAt);
    const isSo =
      isExcluded(path.slice(0, Math.max(nameAt - 1, 0))) || tests.some((test) => test(path, name));
    known.set(path, isSo);
    return isSo;
  }
  return (path) => isExcluded(relativePath(studyPath, path)?.normalize("NFC") ?? "");
}

/** A bare expression is ten times as fast as the library's own test, which counts at each letter. */
function readPattern(pattern: string): (path: string, name: string) => boolean {
  const expression = picomatch.makeRe(pattern, { dot: true, nonegate: true });
  const isForNames = !pattern.includes("/");
  return (path, name) => {
    const text = isForNames ? name : path;
    return text === pattern || expression.test(text);
  };
}

/** The folder without what is excluded, however deep; the very same one where nothing is. */
export function withoutExcluded(folder: StudyTreeNode, isExcluded: PathTest): StudyTreeNode {
  const { children = [] } = folder;
  const shown = children
    .filter(({ path }) => !isExcluded(path))
    .map((node) => withoutExcluded(node, isExcluded));
  const isSame = shown.length === children.length && shown.every((node, i) => node === children[i]);
  return isSame ? folder : { ...folder, children: shown };
}
