import { useState } from "react";
import type { HfGgufFile, HfModelSummary } from "../../shared/llama";
import { makeHuggingFaceModelId } from "../../shared/local-models";
import type { LlamaCustomModel } from "../../shared/settings";
import { api } from "../api";
import { errorText } from "../ui/error-text";
import { SearchField } from "../ui/SearchField";
import styles from "./HfBrowseSection.module.css";
import { quietly } from "./ModelDialog";
import type { ModelRowState, ModelRows } from "./model-rows";
import { formatModelSize, toPercent } from "./model-size";

interface HfBrowseSectionProps {
  /** The models that the person has added from the hub. */
  customCatalog: readonly LlamaCustomModel[];
  customRows: ModelRows;
  onActivate: (id: string) => void;
  onDelete: (id: string) => void;
}

/** Finds a chat model on the model hub, and lists those that came from there. */
export function HfBrowseSection(props: HfBrowseSectionProps) {
  const { customCatalog, customRows, onActivate, onDelete } = props;
  const [query, setQuery] = useState("");
  const [isSearching, setIsSearching] = useState(false);
  const [results, setResults] = useState<readonly HfModelSummary[] | null>(null);
  const [searchError, setSearchError] = useState<string | null>(null);
  const [openId, setOpenId] = useState<string | null>(null);
  const [files, setFiles] = useState<Readonly<Record<string, readonly HfGgufFile[]>>>({});
  const [loadingId, setLoadingId] = useState<string | null>(null);
  const canSearch = !isSearching && query.trim() !== "";

  async function search(): Promise<void> {
    if (!canSearch) return;
    setSearchError(null);
    setIsSearching(true);
    try {
      setResults(await api.llama.searchHuggingFace(query.trim()));
    } catch (error) {
      setSearchError(errorText(error));
    } finally {
      setIsSearching(false);
    }
  }

  async function toggle(id: string): Promise<void> {
    setOpenId(openId === id ? null : id);
    if (openId === id || files[id]) return;
    setLoadingId(id);
    try {
      const found = await api.llama.listHuggingFaceGgufFiles(id);
      setFiles((files) => ({ ...files, [id]: found }));
    } catch {
      // The next opening tries again.
    } finally {
      setLoadingId((loadingId) => (loadingId === id ? null : loadingId));
    }
  }

  return (
    <section className={styles.section}>
      <h3 className={styles.title}>Browse Hugging Face</h3>
      <p className={styles.lede}>
        Pick any GGUF — Mistral, Coder variants, larger Qwen / Llama. Larger files take longer to
        install but stay on your machine.
      </p>
      <form
        className={styles.search}
        onSubmit={(event) => {
          event.preventDefault();
          void search();
        }}
      >
        <SearchField
          label="Search models — e.g. mistral, qwen-coder, deepseek"
          query={query}
          onChange={setQuery}
        />
        <button type="submit" className="qm-button" disabled={!canSearch}>
          {isSearching ? "Searching…" : "Search"}
        </button>
      </form>
      {searchError && <p className={styles.error}>{searchError}</p>}

      {customCatalog.length > 0 && (
        <>
          <h4 className="qm-label">Installed from Hugging Face</h4>
          <ul className={styles.list}>
            {customCatalog.map((model) => (
              <CustomModelLine
                key={model.id}
                model={model}
                row={customRows[model.id]}
                onActivate={() => onActivate(model.id)}
                onDelete={() => onDelete(model.id)}
              />
            ))}
          </ul>
        </>
      )}

      {results?.length === 0 && (
        <p className={styles.lede}>
          No matches. Try a more specific query like “qwen 2.5 coder” or “mistral instruct”.
        </p>
      )}
      {results && results.length > 0 && (
        <ul className={styles.list}>
          {results.map((repository) => (
            <li key={repository.id}>
              <button
                type="button"
                className={styles.repository}
                aria-expanded={openId === repository.id}
                onClick={() => void toggle(repository.id)}
              >
                <span className={styles.name}>{repository.id}</span>
                <span className={styles.details}>{describeInterest(repository)}</span>
                <span className={styles.sign} aria-hidden>
                  {openId === repository.id ? "−" : "+"}
                </span>
              </button>
              {openId === repository.id && (
                <RepositoryFiles
                  repoId={repository.id}
                  files={files[repository.id]}
                  isLoading={loadingId === repository.id}
                  rows={customRows}
                  onActivate={onActivate}
                />
              )}
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}

interface CustomModelLineProps {
  model: LlamaCustomModel;
  row: ModelRowState | undefined;
  onActivate: () => void;
  onDelete: () => void;
}

function CustomModelLine({ model, row, onActivate, onDelete }: CustomModelLineProps) {
  const details = [formatModelSize(model.sizeBytes), progressOf(row), row?.error];
  return (
    <li className={styles.line}>
      <span className={styles.name}>
        {model.displayName} · {model.quantLabel}
      </span>
      <span className={styles.details}>{details.filter(Boolean).join(" · ")}</span>
      <span className={styles.buttons}>
        {row?.installed && !row.installing && (
          <button type="button" className="qm-button" onClick={onActivate}>
            Use
          </button>
        )}
        <button type="button" className="qm-button" onClick={onDelete}>
          Delete
        </button>
      </span>
    </li>
  );
}

interface RepositoryFilesProps {
  repoId: string;
  /** Left out until they are known. */
  files: readonly HfGgufFile[] | undefined;
  isLoading: boolean;
  rows: ModelRows;
  onActivate: (id: string) => void;
}

function RepositoryFiles({ repoId, files, isLoading, rows, onActivate }: RepositoryFilesProps) {
  if (!files) return isLoading && <p className={styles.notice}>Loading files…</p>;
  if (files.length === 0) return <p className={styles.notice}>No GGUF files in this repo.</p>;

  const install = (file: HfGgufFile) =>
    quietly(api.llama.installCustomGguf({ ...file, repoId, displayName: displayNameOf(repoId) }));
  return (
    <ul className={styles.files}>
      {files.map((file) => {
        const id = makeHuggingFaceModelId(repoId, file.filename);
        const row = rows[id];
        const size = formatModelSize(file.sizeBytes);
        const details = [file.quantLabel || "GGUF", size, progressOf(row)];
        return (
          <li key={file.url} className={styles.line}>
            <span className={styles.name}>{file.filename}</span>
            <span className={styles.details}>{details.filter(Boolean).join(" · ")}</span>
            {row?.error && <span className={styles.error}>{row.error}</span>}
            <span className={styles.buttons}>
              {row?.installed ? (
                <button type="button" className="qm-button" onClick={() => onActivate(id)}>
                  Use
                </button>
              ) : (
                <button
                  type="button"
                  className="qm-button"
                  disabled={row?.installing}
                  onClick={() => install(file)}
                >
                  {row?.installing ? "Installing…" : "Install"}
                </button>
              )}
            </span>
          </li>
        );
      })}
    </ul>
  );
}

function progressOf(row: ModelRowState | undefined): string | null {
  if (!row?.installing || row.total === 0) return null;
  return `${toPercent(row.downloaded, row.total)}%`;
}

function describeInterest({ downloads, likes }: HfModelSummary): string {
  const texts = [
    downloads !== undefined && `${downloads.toLocaleString()} downloads`,
    likes !== undefined && `${likes} likes`,
  ];
  return texts.filter(Boolean).join(" · ");
}

/** The repository's own name, without the format that all of them share. */
function displayNameOf(repoId: string): string {
  const name = repoId.split("/")[1] ?? repoId;
  return name.replace(/[-_]?GGUF$/i, "");
}
