/*
 * Shows a folder and lets a person walk from it to what the request asks for, with the state of
 * the dialog held here and handed down to its parts. The ways to another place, `go`, `save` and
 * `makeFolder`, each give a question to `take`, and the answer comes to `arriveAt`. This shows a
 * folder, tells a problem, asks about replacing a file, or ends the dialog through `onChoose`. A
 * plain choice of selected files or folders needs no question and goes from `accept` straight to
 * `onChoose`.
 */
import { type KeyboardEvent, useLayoutEffect, useMemo, useRef, useState } from "react";
import {
  basename,
  extensionOf,
  joinPath,
  relativePath,
  sanitizeFilename,
} from "../../../shared/paths";
import type { DialogFilter } from "../../../shared/study";
import type { Destination, FileDialogRequest, Folder, FolderEntry } from "../file-dialogs/records";
import {
  arrangeEntries,
  completeName,
  NOTHING_SELECTED,
  type Selection,
  type Sorting,
  selectOnly,
} from "./entries";
import styles from "./FileDialog.module.css";
import { FileList } from "./FileList";
import fields from "./field.module.css";
import { NewFolder } from "./NewFolder";
import { isPathBeginning, PathBar } from "./PathBar";
import { Places } from "./Places";
import { ReplaceQuestion } from "./ReplaceQuestion";
import { type Ask, useFolder } from "./useFolder";

interface FileDialogProps {
  request: FileDialogRequest;
  ask: Ask;
  /** Ends the dialog; `null` cancels. */
  onChoose: (paths: string[] | null) => void;
}

/** Asks for a folder, for files, or for a place to save to. */
export function FileDialog({ request, ask, onChoose }: FileDialogProps) {
  const { purpose, filters } = request;
  // Fixed by the request. It opens the naming line at the start and again in each folder that has
  // entries, and keeps a folder from being selected on the way up.
  const wantsNewFolder = purpose === "folder" && request.proposedName !== "";
  const list = useRef<HTMLDivElement>(null);
  const { folder, setFolder, problem, setProblem, take } = useFolder(request.folder, ask, list);
  const [filter, setFilter] = useState(filters[0]);
  const [sorting, setSorting] = useState<Sorting>({ column: "name", isDescending: false });
  const [selection, setSelection] = useState(NOTHING_SELECTED);
  const [fileName, setFileName] = useState(request.proposedName);
  // `null` while no path is being typed; an empty string is a field that has been cleared.
  const [typedPath, setTypedPath] = useState<string | null>(null);
  const [isNamingFolder, setIsNamingFolder] = useState(wantsNewFolder);
  // The whole path of an existing file while the question about it stands, otherwise `null`.
  const [fileToReplace, setFileToReplace] = useState<string | null>(null);
  const nameField = useRef<HTMLInputElement>(null);
  const newFolderField = useRef<HTMLInputElement>(null);

  // Filtering and sorting may concern thousands of entries, so they aren't done again for each
  // letter typed or row selected.
  const entries = useMemo(
    () => arrangeEntries(folder.entries, filter, sorting),
    [folder, filter, sorting],
  );
  // Taken from the entries, so the order is that of the list. A name that the filter hides doesn't
  // count here but stays in `selection`, and counts again when the filter shows it.
  const selected = entries.filter(({ name }) => selection.names.has(name));
  const selectedFiles = selected.filter(({ isFolder }) => !isFolder);
  const folderName = folder.way.at(-1)?.name ?? folder.path;
  // Saving is always open, as `save` itself passes over an empty name. A folder shown can be
  // chosen without a selection, unless it can't be read or a new folder in it still waits for its
  // name.
  const canAccept =
    purpose === "save" ||
    selected.length > 0 ||
    (purpose === "folder" && !folder.problem && !(wantsNewFolder && isNamingFolder));

  // The keyboard begins with what the dialog asks for, and comes back there from the question. It is
  // there as soon as the dialog stands, or the first letters typed would be lost.
  useLayoutEffect(() => {
    if (fileToReplace) return;
    const field = nameField.current ?? newFolderField.current;
    (field ?? list.current)?.focus();
    // Selects the name without its ending, so typing replaces just that. "Ruth.pptx" has 9
    // characters and ".pptx" has 5, so the first 4 are selected.
    field?.setSelectionRange(0, field.value.length - extensionOf(field.value).length);
  }, [fileToReplace]);

  async function follow(path: string): Promise<Destination> {
    // The name is tried as typed first, so that "Topics" opens the folder of that name. Only if it
    // is no folder does the second question go out, with the name completed for the filter.
    const destination = await ask("follow", path, folder.path);
    if (purpose !== "save" || destination.kind === "folder") return destination;
    return ask("follow", completeName(destination.path, filter), folder.path);
  }

  function go(path: string): void {
    void take(() => follow(path), arriveAt);
  }

  function save(): void {
    // An empty name would resolve to the folder shown and be taken for a wish to go there.
    if (fileName.trim() === "") return;
    void take(
      () => follow(fileName.trim()),
      (destination) => {
        // A folder in the name field was a way to go there.
        if (destination.kind === "folder") setFileName(request.proposedName);
        arriveAt(destination);
      },
    );
  }

  function arriveAt(destination: Destination): void {
    if (destination.kind === "folder") {
      show(destination.folder);
      return;
    }
    const { path, exists, isWritable } = destination;
    const name = basename(path);
    if (purpose === "save") {
      // The order matters. In a folder that can't be written to, a person isn't first asked about
      // replacing a file, and a file that exists may be replaced even if its name couldn't be
      // given to a new one.
      if (!isWritable) setProblem("You have no permission to save in this folder");
      else if (exists) setFileToReplace(path);
      else if (sanitizeFilename(name) !== name) setProblem("Name contains invalid characters");
      else onChoose([path]);
    } else if (!exists) setProblem(`There is no "${name}"`);
    else if (purpose === "folder") setProblem(`"${name}" is not a folder`);
    else onChoose([path]);
  }

  function makeFolder(name: string): void {
    void take(() => ask("makeFolder", name, folder.path), arriveAt);
  }

  function show(next: Folder): void {
    // On the way up the folder that one comes from is selected, but never offered as a new study.
    const [origin] = relativePath(next.path, folder.path)?.split("/") ?? [];
    // `folder` is still the one being left. From "Sermons/Easter" straight up to the home folder,
    // "Sermons" is selected.
    setSelection(origin && !wantsNewFolder ? selectOnly(origin) : NOTHING_SELECTED);
    setFolder(next);
    leaveField();
    // Has to come after `leaveField`, which closes the line. React draws once after both, so an
    // open line stays and keeps what was typed in it. An empty folder can itself become the new
    // one and needs no name.
    if (wantsNewFolder && next.entries.length > 0) nameFolder();
  }

  function nameFolder(): void {
    setIsNamingFolder(true);
    newFolderField.current?.focus(); // it may be open, with a name that was typed for another place
  }

  /** Closes the fields that show only while they are used. */
  function leaveField(): void {
    setTypedPath(null);
    setIsNamingFolder(false);
    list.current?.focus(); // or the keyboard would be lost with the field
  }

  function select(next: Selection): void {
    setSelection(next);
    const entry = entries.find(({ name }) => name === next.current);
    // A click on a file proposes its name for saving over it, while a folder leaves the typed name
    // alone.
    if (purpose === "save" && entry && !entry.isFolder) setFileName(entry.name);
  }

  function open(entry: FolderEntry): void {
    // A file goes through `go` too, so in a save dialog a double click ends in the same checks and
    // question as a typed name. Where a folder is asked for, files don't open.
    if (entry.isFolder || purpose !== "folder") go(joinPath(folder.path, entry.name));
  }

  /** What the main button does. */
  function accept(): void {
    // Enter in the list comes here without the button, so its disabled state isn't enough.
    if (!canAccept) return;
    const [first] = selected;
    if (purpose === "save") save();
    else if (purpose === "folder") {
      onChoose([first ? joinPath(folder.path, first.name) : folder.path]);
    } else if (selectedFiles.length > 0) {
      // Folders selected along with files are left out. With folders alone, the first one is
      // opened instead.
      onChoose(selectedFiles.map(({ name }) => joinPath(folder.path, name)));
    } else if (first) open(first);
  }

  function handleKey(event: KeyboardEvent<HTMLElement>): void {
    const isCommand = event.ctrlKey || event.metaKey;
    const isInField = (event.target as Element).matches("input, select");
    const isUp = event.key === "Backspace" || (event.key === "ArrowUp" && event.altKey);
    if (event.key === "Escape") onChoose(null);
    else if (event.key === "l" && isCommand) setTypedPath(folder.path);
    else if (isInField) return;
    else if (isPathBeginning(event.key)) setTypedPath(event.key);
    else if (isUp) go("..");
    else return;
    // Otherwise the browser would act on the key as well, and a "/" could land a second time in
    // the field it has just opened.
    event.preventDefault();
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: these keys hold wherever the focus is
    <div
      className={styles.dialog}
      tabIndex={-1}
      onKeyDownCapture={(event) => {
        // Done while the event is on its way down, so that neither the fields nor the list below
        // see an Enter that only ends a word.
        if (event.nativeEvent.isComposing) event.stopPropagation(); // it is the input method's
      }}
      onKeyDown={handleKey}
    >
      <header className={styles.header}>
        <h1 className={styles.title}>{request.title}</h1>
        <PathBar
          folder={folder}
          typed={typedPath}
          onType={setTypedPath}
          onLeave={leaveField}
          onGo={go}
        />
      </header>
      <Places ask={ask} current={folder.path} onGo={go} />
      <main className={styles.content}>
        {isNamingFolder && (
          <NewFolder
            ref={newFolderField}
            proposedName={wantsNewFolder ? request.proposedName : "New folder"}
            onMake={makeFolder}
            onCancel={leaveField}
          />
        )}
        <FileList
          ref={list}
          label={folderName}
          entries={entries}
          canSelectFiles={purpose !== "folder"}
          canSelectSeveral={purpose === "files"}
          selection={selection}
          onSelect={select}
          onOpen={open}
          onEnter={() => (selected[0]?.isFolder ? open(selected[0]) : accept())}
          sorting={sorting}
          onSort={setSorting}
        />
        {entries.length === 0 && (
          <p className={styles.empty}>
            {folder.problem ??
              (folder.entries.length === 0
                ? "This folder is empty"
                : "There are no such files here")}
          </p>
        )}
      </main>
      <form
        className={styles.footer}
        onSubmit={(event) => {
          // Keeps the browser from sending the form and loading a page in place of the dialog.
          event.preventDefault();
          accept();
        }}
      >
        {problem && (
          <p className={styles.problem} role="alert">
            {problem}
          </p>
        )}
        {purpose === "save" && (
          <label className={styles.name}>
            Name
            <input
              ref={nameField}
              className={fields.field}
              value={fileName}
              spellCheck={false}
              onChange={(event) => setFileName(event.target.value)}
            />
          </label>
        )}
        <div className={styles.buttons}>
          {purpose !== "files" && (
            <button type="button" className="qm-button" onClick={nameFolder}>
              New folder
            </button>
          )}
          {filters.length > 1 && (
            <FilterChoice filters={filters} filter={filter} onChoose={setFilter} />
          )}
          <span className={styles.space} />
          <button type="button" className="qm-button" onClick={() => onChoose(null)}>
            Cancel
          </button>
          <button
            type="submit"
            className={`qm-button qm-button-primary ${styles.accept}`}
            disabled={!canAccept}
          >
            <span>{labelOf(purpose, folderName, selected)}</span>
          </button>
        </div>
      </form>
      {fileToReplace && (
        <ReplaceQuestion
          name={basename(fileToReplace)}
          onReplace={() => onChoose([fileToReplace])}
          onKeep={() => setFileToReplace(null)}
        />
      )}
    </div>
  );
}

interface FilterChoiceProps {
  filters: DialogFilter[];
  filter: DialogFilter | undefined;
  onChoose: (filter: DialogFilter | undefined) => void;
}

/**
 * The name is all that the select gives back, so two filters of one request need different names.
 */
function FilterChoice({ filters, filter, onChoose }: FilterChoiceProps) {
  return (
    <select
      className={fields.field}
      aria-label="Files to show"
      value={filter?.name}
      onChange={(event) => onChoose(filters.find(({ name }) => name === event.target.value))}
    >
      {filters.map(({ name }) => (
        <option key={name}>{name}</option>
      ))}
    </select>
  );
}

/** What the main button says. */
function labelOf(
  purpose: FileDialogRequest["purpose"],
  folderName: string,
  selected: FolderEntry[],
): string {
  if (purpose === "save") return "Save";
  // Has to name what `accept` will choose: the first selected folder, or else the one shown.
  if (purpose === "folder") return `Choose "${selected[0]?.name ?? folderName}"`;
  // Counts as `accept` does. Two files and a folder give "Choose 2 files", one file gives
  // "Choose", and a folder alone gives "Open".
  const count = selected.filter(({ isFolder }) => !isFolder).length;
  if (count === 0 && selected.length > 0) return "Open";
  return count > 1 ? `Choose ${count} files` : "Choose";
}
