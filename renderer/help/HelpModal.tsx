import { memo, useDeferredValue, useEffect, useMemo, useRef, useState } from "react";
import { CloseButton } from "../dialogs/CloseButton";
import { Modal } from "../dialogs/Modal";
import { EnvelopeIcon } from "../ui/icons";
import { ButtonRows } from "../ui/list/ButtonRows";
import { paletteForTheme } from "../ui/palette";
import { inSystemWords } from "../ui/platform";
import { SearchField } from "../ui/SearchField";
import { useResolvedTheme } from "../ui/useResolvedTheme";
import { HELP_ARTICLES, HELP_CATEGORIES, type HelpArticle } from "./articles";
import styles from "./HelpModal.module.css";
import { renderBody } from "./render-body";

/** As everybody reads and searches them, with the keys that they have. */
const ARTICLES = HELP_ARTICLES.map(
  (article): HelpArticle => ({
    ...article,
    summary: inSystemWords(article.summary),
    body: inSystemWords(article.body),
  }),
);
const ALL = "all";

interface HelpModalProps {
  open: boolean;
  onClose: () => void;
  /** Shows the feedback dialog above this one. */
  onOpenFeedback: () => void;
}

/** The guide to the program. Each opening begins at its first page. */
export function HelpModal({ open, onClose, onOpenFeedback }: HelpModalProps) {
  const palette = paletteForTheme(useResolvedTheme());
  return (
    <Modal
      open={open}
      onClose={onClose}
      ariaLabel="Help & Knowledge Base"
      align="center"
      palette={palette}
    >
      <Guide onClose={onClose} onOpenFeedback={onOpenFeedback} />
    </Modal>
  );
}

function Guide({ onClose, onOpenFeedback }: Omit<HelpModalProps, "open">) {
  const [query, setQuery] = useState("");
  const [activeCategory, setActiveCategory] = useState(ALL);
  const [activeId, setActiveId] = useState(ARTICLES[0]?.id);
  const searchRef = useSearchKey();

  const settledQuery = useDeferredValue(query); // typing goes first, the list follows
  const found = useMemo(
    () => filterArticles(ARTICLES, activeCategory, settledQuery),
    [activeCategory, settledQuery],
  );
  const shown = found.find(({ id }) => id === activeId) ?? found[0];
  if (shown && shown.id !== activeId) setActiveId(shown.id);

  return (
    <div className={styles.guide}>
      <nav className={styles.rail} aria-label="Categories">
        <p className="qm-label">Quillmarsh</p>
        <h2 className={styles.title}>Help & Guide</h2>
        <div className={styles.rows}>
          <ButtonRows>
            {[{ id: ALL, label: "All topics" }, ...HELP_CATEGORIES].map(({ id, label }) => (
              <button
                key={id}
                type="button"
                className={styles.choice}
                tabIndex={-1}
                aria-current={id === activeCategory || undefined}
                onClick={() => setActiveCategory(id)}
              >
                {label}
              </button>
            ))}
          </ButtonRows>
        </div>
        <button type="button" className={styles.feedback} onClick={onOpenFeedback}>
          <span className={styles.envelope}>
            <EnvelopeIcon size={16} />
          </span>
          <span>
            Send feedback
            <small>Bug reports & ideas</small>
          </span>
        </button>
      </nav>
      <section className={styles.found} aria-label="Articles">
        <SearchField ref={searchRef} label="Search help…" query={query} onChange={setQuery} />
        <p className={styles.count} role="status">
          {countArticles(found.length)}
        </p>
        <div className={styles.rows}>
          <ButtonRows>
            {found.map((article) => (
              <ArticleRow
                key={article.id}
                article={article}
                isShown={article === shown}
                onChoose={setActiveId}
              />
            ))}
          </ButtonRows>
        </div>
      </section>
      <section className={styles.reader}>
        <header className={styles.header}>
          <p className="qm-label">
            {HELP_CATEGORIES.find(({ id }) => id === shown?.categoryId)?.label}
          </p>
          <CloseButton label="Close help" onClose={onClose} />
        </header>
        {shown ? (
          // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keyboard
          <article key={shown.id} className={styles.article} tabIndex={0} aria-label={shown.title}>
            <h3>{shown.title}</h3>
            <p className={styles.lead}>{shown.summary}</p>
            {renderBody(shown.body)}
          </article>
        ) : (
          <p className={styles.nothing}>Nothing here yet. Try a different search.</p>
        )}
      </section>
    </div>
  );
}

interface ArticleRowProps {
  article: HelpArticle;
  isShown: boolean;
  onChoose: (id: string) => void;
}

const ArticleRow = memo(function ArticleRow({ article, isShown, onChoose }: ArticleRowProps) {
  return (
    <button
      type="button"
      className={styles.choice}
      tabIndex={-1}
      aria-current={isShown || undefined}
      onClick={() => onChoose(article.id)}
    >
      <span className={styles.name}>{article.title}</span>
      <span className={styles.summary}>{article.summary}</span>
    </button>
  );
});

/** What is typed counts as it stands: the marks of a text are searched, too. */
function filterArticles(
  articles: readonly HelpArticle[],
  category: string,
  query: string,
): HelpArticle[] {
  const wanted = query.toLowerCase();
  return articles.filter(
    ({ categoryId, title, summary, body }) =>
      (category === ALL || category === categoryId) &&
      [title, summary, body].some((text) => text.toLowerCase().includes(wanted)),
  );
}

function countArticles(count: number): string {
  if (count === 0) return "No matching articles";
  return `${count} ${count === 1 ? "article" : "articles"}`;
}

/**
 * Gives the search field the focus at first, and whenever Ctrl+K is pressed, also under the feedback
 * dialog: so it hears the key itself.
 */
function useSearchKey() {
  const searchRef = useRef<HTMLInputElement>(null);
  useEffect(() => {
    searchRef.current?.focus();
    function focusSearch(event: KeyboardEvent): void {
      if (event.key.toLowerCase() !== "k" || !(event.metaKey || event.ctrlKey)) return;
      event.preventDefault();
      searchRef.current?.focus();
      searchRef.current?.select();
    }
    window.addEventListener("keydown", focusSearch, { capture: true });
    return () => window.removeEventListener("keydown", focusSearch, { capture: true });
  }, []);
  return searchRef;
}
