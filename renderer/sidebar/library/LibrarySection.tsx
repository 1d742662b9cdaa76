import { useEffect, useEffectEvent, useMemo, useState } from "react";
import type { StudyTreeNode } from "../../../shared/study";
import type { TabPath } from "../../../shared/workspace";
import type { NoteSearchIndex } from "../../notes/note-search";
import type { ContextMenuItem } from "../../ui/context-menu/items";
import { useRowMenu } from "../../ui/context-menu/useRowMenu";
import { SearchField } from "../../ui/SearchField";
import { withoutExcluded } from "../excluded-files";
import { findNotes } from "../find-notes";
import type { FileActions } from "../note-menu";
import type { PanelActions } from "../panel-context";
import rowStyles from "../rows.module.css";
import { SectionLabel } from "../SectionLabel";
import { useExclusion } from "../useExclusion";
import { useSettledQuery } from "../useSettledQuery";
import { LibrarySearchResults } from "./LibrarySearchResults";
import styles from "./LibrarySection.module.css";
import { LibraryTree } from "./LibraryTree";
import { collectResourceScopes, keepSelection, pathInScope, toggleScope } from "./scopes";

export interface LibrarySectionProps
  extends Pick<
    PanelActions,
    "onOpenFile" | "fileActions" | "onLibrarySearchGraphUpdate" | "onLibrarySearchGraphClear"
  > {
  studyRoot: StudyTreeNode;
  activePath: TabPath | null;
  /** Opens the dialog in which packs are installed. */
  onOpenLibraryModal?: () => void;
  /** Of the Library's notes; `null` while it is built. */
  librarySearchIndex: NoteSearchIndex | null;
}

/** The study's folder "Library": to browse, and to search apart from the other notes. */
export function LibrarySection({
  studyRoot,
  activePath,
  onOpenFile,
  onOpenLibraryModal,
  fileActions,
  librarySearchIndex,
  onLibrarySearchGraphUpdate,
  onLibrarySearchGraphClear,
}: LibrarySectionProps) {
  const libraryRoot = findChild(studyRoot, "Library");
  const isExcluded = useExclusion(studyRoot.path);
  const shownRoot = useMemo(
    () => (libraryRoot && isExcluded ? withoutExcluded(libraryRoot, isExcluded) : libraryRoot),
    [libraryRoot, isExcluded],
  );
  const scopes = useMemo(() => collectResourceScopes(libraryRoot), [libraryRoot]);
  const [chosen, setSelected] = useState<ReadonlySet<string>>(new Set());
  const selected = keepSelection(chosen, scopes);
  if (selected !== chosen) setSelected(selected);

  const [query, setQuery] = useState("");
  const wanted = useSettledQuery(query).trim();
  const results = useMemo(() => {
    const isSelected = (path: string) =>
      Array.from(selected).some((scope) => pathInScope(path, scope));
    return findNotes(librarySearchIndex, wanted).filter(({ path }) => isSelected(path));
  }, [librarySearchIndex, wanted, selected]);
  const tellGraph = useEffectEvent(() => {
    if (wanted === "") onLibrarySearchGraphClear?.();
    else onLibrarySearchGraphUpdate?.(wanted, results);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: these two are what the graph shows
  useEffect(() => tellGraph(), [wanted, results]);

  const { openMenu, portal } = useRowMenu((path: TabPath) => listFileItems(path, fileActions));

  if (!libraryRoot?.children?.length || !shownRoot) {
    return (
      <section className={styles.section}>
        <SectionLabel>Library</SectionLabel>
        <p className={rowStyles.message}>
          Nothing installed yet.
          {onOpenLibraryModal && (
            <>
              {" "}
              <button type="button" className={styles.link} onClick={onOpenLibraryModal}>
                Browse resources
              </button>
              .
            </>
          )}
        </p>
      </section>
    );
  }
  return (
    <section className={styles.section}>
      <SectionLabel>Library</SectionLabel>
      <div className={styles.search}>
        <SearchField label="Search library…" query={query} onChange={setQuery} />
        {scopes.length > 1 && (
          <div className={styles.scopes}>
            {scopes.map(({ path, label }) => (
              <button
                key={path}
                type="button"
                className={`qm-one-line ${styles.scope}`}
                title={path}
                aria-pressed={selected.has(path)}
                onClick={() => setSelected(toggleScope(selected, path))}
              >
                {label}
              </button>
            ))}
          </div>
        )}
      </div>
      {wanted === "" ? (
        <LibraryTree
          root={shownRoot}
          activePath={activePath}
          onOpen={onOpenFile}
          onContext={openMenu}
        />
      ) : (
        <LibrarySearchResults
          key={wanted}
          results={results}
          activePath={activePath}
          onOpenFile={onOpenFile}
        />
      )}
      {portal}
    </section>
  );
}

/** Its notes come from elsewhere, so the menu offers no change. */
function listFileItems(path: TabPath, actions: FileActions): ContextMenuItem[] {
  return [
    { label: "Open in new tab", onSelect: () => actions.onOpenInNewTab(path) },
    { label: "Open to the right", onSelect: () => actions.onOpenToRight(path) },
    { kind: "separator" },
    { label: "Copy path", onSelect: () => actions.onCopyPath(path) },
    { label: "Reveal in Finder", onSelect: () => actions.onRevealInFolder(path) },
  ];
}

function findChild({ children = [] }: StudyTreeNode, wanted: string): StudyTreeNode | null {
  return children.find(({ kind, name }) => kind === "dir" && name === wanted) ?? null;
}
