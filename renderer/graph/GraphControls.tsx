import {
  type ChangeEvent,
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  useId,
  useState,
} from "react";
import {
  CENTER_RANGE,
  DEFAULT_FORCE_SETTINGS,
  DEFAULT_NODE_SIZE_SCALE,
  type GraphColorGroup,
  type GraphControlSettings,
  type GraphForces,
  hex6,
  LINK_DISTANCE_RANGE,
  LINK_STRENGTH_RANGE,
  MAX_DEPTH,
  MIN_DEPTH,
  NODE_SIZE_RANGE,
  nextGroupColor,
  parseHex6,
  REPEL_RANGE,
} from "../../shared/graph";
import { longestCommonPathPrefix } from "../notes/graph-data";
import { type IconProps, LineIcon } from "../ui/icons";
import { SearchField } from "../ui/SearchField";
import { ForceSlider } from "./ForceSlider";
import styles from "./GraphControls.module.css";

interface GraphControlsProps {
  value: GraphControlSettings;
  availableTags: readonly string[];
  /** Absolute paths, in the order in which they are offered. */
  availableFolders: readonly string[];
  /** Whether there is a current note, round which the local graph can be drawn. */
  hasActiveFile: boolean;
  /** Takes the whole new record. */
  onChange: (value: GraphControlSettings) => void;
  onFit: () => void;
  onExportImage: () => void;
  searchField?: Ref<HTMLInputElement>;
}

/** Everything that can be set about a graph. */
export function GraphControls(props: GraphControlsProps) {
  const { value, availableTags, availableFolders, hasActiveFile, onChange } = props;
  const set = (changes: Partial<GraphControlSettings>) => onChange({ ...value, ...changes });
  const isLocal = value.scope === "local";
  const folderRoot = longestCommonPathPrefix(availableFolders);
  const tags = availableTags.toSorted((a, b) => a.localeCompare(b));

  return (
    <section className={styles.panel} aria-label="Graph controls" data-tour="graph-controls">
      <header className={styles.header}>
        <SlidersIcon />
        <h2 className={styles.title}>Graph controls</h2>
      </header>
      <div className={styles.body}>
        <Section title="Search">
          {/* biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of the field in it */}
          <div onKeyDown={(event) => leaveSearch(event, value.query, () => set({ query: "" }))}>
            <SearchField
              ref={props.searchField}
              label="Filter by name…"
              query={value.query}
              onChange={(query) => set({ query })}
            />
          </div>
        </Section>

        <Section title="Scope">
          <Choices
            label="Scope"
            chosen={isLocal && !hasActiveFile ? null : value.scope}
            choices={[
              { id: "all", label: "All notes" },
              {
                id: "local",
                label: "Local graph",
                disabled: !hasActiveFile,
                title: hasActiveFile
                  ? "Limit graph to current note + neighbors"
                  : "Open a note first",
              },
            ]}
            onChoose={(scope) => set({ scope })}
          />
          {isLocal && (
            <>
              <ForceSlider
                label="Depth"
                value={value.depth}
                {...{ min: MIN_DEPTH, max: MAX_DEPTH, step: 1 }}
                onChange={(depth) => set({ depth })}
              />
              <Choices
                label="Direction"
                chosen={value.direction}
                choices={[
                  { id: "both", label: "Both", title: "Follow links in either direction" },
                  { id: "out", label: "Out", title: "Notes this note links to" },
                  { id: "in", label: "In", title: "Notes that link to this one" },
                ]}
                onChoose={(direction) => set({ direction })}
              />
            </>
          )}
        </Section>

        <Section title="Color">
          <Choices
            label="Color"
            chosen={value.colorMode}
            choices={[
              { id: "none", label: "None" },
              { id: "topic", label: "Topic" },
            ]}
            onChoose={(colorMode) => set({ colorMode })}
          />
        </Section>

        <Groups groups={value.groups} onChange={(groups) => set({ groups })} />

        <Section title="Display">
          <CheckBox
            label="Arrows on edges"
            checked={value.arrows}
            onChange={(arrows) => set({ arrows })}
          />
          <CheckBox
            label="Hide orphans"
            checked={value.hideOrphans}
            onChange={(hideOrphans) => set({ hideOrphans })}
          />
          <ForceSlider
            label="Node size"
            value={value.nodeSizeScale}
            {...NODE_SIZE_RANGE}
            format={(scale) => `${scale.toFixed(1)}×`}
            onChange={(nodeSizeScale) => set({ nodeSizeScale })}
          />
        </Section>

        <Picker
          {...{ title: "Folders", noun: "folder" }}
          available={availableFolders}
          selected={value.selectedFolders}
          labelOf={(folder) => folder.slice(folderRoot.length) || "(root)"}
          onChange={(selectedFolders) => set({ selectedFolders })}
        />

        <Forces
          forces={value.forces}
          onChange={(forces) => set({ forces })}
          onReset={() =>
            set({ forces: DEFAULT_FORCE_SETTINGS, nodeSizeScale: DEFAULT_NODE_SIZE_SCALE })
          }
        />

        <Picker
          {...{ title: "Tags", noun: "tag" }}
          available={tags}
          selected={value.selectedTags}
          labelOf={(tag) => `#${tag}`}
          onChange={(selectedTags) => set({ selectedTags })}
        />

        <div className={styles.row}>
          <button type="button" className="qm-button" onClick={props.onFit}>
            Fit to screen
          </button>
          <button
            type="button"
            className="qm-button"
            title="Save graph as PNG"
            onClick={props.onExportImage}
          >
            Export PNG
          </button>
        </div>
      </div>
    </section>
  );
}

export function SlidersIcon(props: IconProps) {
  return (
    <LineIcon lineWidth={2} {...props}>
      <path d="M4 6h16M4 12h16M4 18h16" />
      <g fill="currentColor">
        <circle cx="9" cy="6" r="2" />
        <circle cx="15" cy="12" r="2" />
        <circle cx="8" cy="18" r="2" />
      </g>
    </LineIcon>
  );
}

/** Escape empties the field, and leaves it when it is empty. */
function leaveSearch(event: KeyboardEvent, query: string, clear: () => void): void {
  if (event.key !== "Escape") return;
  event.preventDefault();
  event.stopPropagation();
  if (query !== "") clear();
  else if (event.target instanceof HTMLElement) event.target.blur();
}

interface SectionProps {
  title: string;
  /** Whether its content shows; left out where it always does. */
  isOpen?: boolean;
  onToggle?: () => void;
  /** How many things are in it, when there are any. */
  count?: number;
  /** At the end of its header. */
  action?: { label: string; onClick: () => void };
  children: ReactNode;
}

function Section({ title, isOpen = true, onToggle, count = 0, action, children }: SectionProps) {
  const name = (
    <>
      {title} {onToggle && <span aria-hidden="true">{isOpen ? "▾" : "▸"}</span>}
      {count > 0 && <span className={styles.count}>{count}</span>}
    </>
  );
  return (
    <section className={styles.section} aria-label={title}>
      <div className={styles.sectionHeader}>
        <h3 className="qm-label">
          {onToggle ? (
            <button
              type="button"
              className={styles.toggle}
              aria-expanded={isOpen}
              onClick={onToggle}
            >
              {name}
            </button>
          ) : (
            name
          )}
        </h3>
        {action && (
          <button type="button" className={styles.action} onClick={action.onClick}>
            {action.label}
          </button>
        )}
      </div>
      {isOpen && children}
    </section>
  );
}

interface ChoicesProps<Id extends string> {
  label: string;
  chosen: Id | null;
  choices: { id: Id; label: string; title?: string; disabled?: boolean }[];
  onChoose: (id: Id) => void;
}

function Choices<Id extends string>({ label, chosen, choices, onChoose }: ChoicesProps<Id>) {
  return (
    <fieldset className={styles.choices} aria-label={label}>
      {choices.map(({ id, label, title, disabled }) => (
        <button
          key={id}
          type="button"
          className={styles.choice}
          title={title}
          disabled={disabled}
          aria-pressed={id === chosen}
          onClick={() => onChoose(id)}
        >
          {label}
        </button>
      ))}
    </fieldset>
  );
}

interface CheckBoxProps {
  label: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
}

function CheckBox({ label, checked, onChange }: CheckBoxProps) {
  return (
    <label className={styles.check}>
      <input
        type="checkbox"
        checked={checked}
        onChange={(event) => onChange(event.target.checked)}
      />
      <span className="qm-one-line">{label}</span>
    </label>
  );
}

interface GroupsProps {
  groups: readonly GraphColorGroup[];
  onChange: (groups: GraphColorGroup[]) => void;
}

function Groups({ groups, onChange }: GroupsProps) {
  const [isOpen, setIsOpen] = useState(groups.length > 0);
  function add(): void {
    onChange([...groups, { query: "", color: nextGroupColor(groups) }]);
    setIsOpen(true);
  }
  const replace = (index: number, changes: Partial<GraphColorGroup>) =>
    onChange(groups.map((group, i) => (i === index ? { ...group, ...changes } : group)));
  function pickColor(index: number, { target }: ChangeEvent<HTMLInputElement>): void {
    const color = parseHex6(target.value);
    if (color !== null) replace(index, { color });
  }

  return (
    <Section
      title="Groups"
      isOpen={isOpen}
      onToggle={() => setIsOpen(!isOpen)}
      count={groups.length}
      action={{ label: "+ Add", onClick: add }}
    >
      {groups.length === 0 && (
        <p className={styles.hint}>
          Tint nodes by query — e.g. <code>topic:Baptism</code>, <code>tag:sermon</code>, or just
          plain text like <code>baptism</code>.
        </p>
      )}
      {groups.map(({ query, color }, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: its place is all that tells a group
        <div key={i} className={styles.group}>
          <input
            type="color"
            className={styles.color}
            aria-label="Group color"
            value={hex6(color)}
            onChange={(event) => pickColor(i, event)}
          />
          <input
            type="text"
            className={styles.field}
            aria-label="Group query"
            placeholder="tag:foo, path:..., text"
            spellCheck={false}
            value={query}
            onChange={(event) => replace(i, { query: event.target.value })}
          />
          <button
            type="button"
            className={styles.remove}
            aria-label="Remove group"
            onClick={() => onChange(groups.filter((_, other) => other !== i))}
          >
            ×
          </button>
        </div>
      ))}
    </Section>
  );
}

interface ForcesProps {
  forces: GraphForces;
  onChange: (forces: GraphForces) => void;
  onReset: () => void;
}

function Forces({ forces, onChange, onReset }: ForcesProps) {
  const [isOpen, setIsOpen] = useState(false);
  const slider = (name: keyof GraphForces) => ({
    value: forces[name],
    onChange: (value: number) => onChange({ ...forces, [name]: value }),
  });
  const format = (value: number) => value.toFixed(2);
  return (
    <Section
      title="Forces"
      isOpen={isOpen}
      onToggle={() => setIsOpen(!isOpen)}
      action={{ label: "Reset", onClick: onReset }}
    >
      <ForceSlider label="Repel" {...REPEL_RANGE} {...slider("repelStrength")} />
      <ForceSlider label="Link distance" {...LINK_DISTANCE_RANGE} {...slider("linkDistance")} />
      <ForceSlider
        label="Link force"
        {...LINK_STRENGTH_RANGE}
        {...slider("linkStrength")}
        format={format}
      />
      <ForceSlider label="Center" {...CENTER_RANGE} {...slider("centerStrength")} format={format} />
    </Section>
  );
}

interface PickerProps {
  title: string;
  /** What one of them is called. */
  noun: string;
  available: readonly string[];
  selected: readonly string[];
  labelOf: (item: string) => string;
  onChange: (selected: string[]) => void;
}

/** Several of many, in a list that opens. */
function Picker({ title, noun, available, selected, labelOf, onChange }: PickerProps) {
  const [isOpen, setIsOpen] = useState(false);
  const listId = useId();
  const chosen = new Set(selected);
  const isListed = isOpen && available.length > 0;
  const summary = available.length > 0 ? `Filter by ${noun}…` : `No ${noun}s in study`;
  return (
    <Section
      title={title}
      action={chosen.size > 0 ? { label: "Clear", onClick: () => onChange([]) } : undefined}
    >
      <button
        type="button"
        className={`qm-button ${styles.pickerButton}`}
        aria-expanded={isListed}
        aria-controls={listId}
        disabled={available.length === 0}
        onClick={() => setIsOpen(!isOpen)}
      >
        {selected.length > 0 ? `${selected.length} selected` : summary}
      </button>
      {isListed && (
        <div id={listId} className={styles.list}>
          {available.map((item) => (
            <CheckBox
              key={item}
              label={labelOf(item)}
              checked={chosen.has(item)}
              onChange={(isChosen) =>
                onChange(
                  isChosen ? [...selected, item] : selected.filter((other) => other !== item),
                )
              }
            />
          ))}
        </div>
      )}
    </Section>
  );
}
