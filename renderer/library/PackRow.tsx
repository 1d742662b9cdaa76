import { type CSSProperties, memo, useId } from "react";
import type { InstalledPack, PackManifest } from "../../shared/library";
import { type Store, usePartOf } from "../stores/store";
import type { PackInstallStates } from "./install-states";
import styles from "./PackRow.module.css";
import { RemoveButton } from "./RemoveButton";
import { formatSize, KIND_LABEL, type ShownPack } from "./shown-packs";

interface PackRowProps {
  pack: ShownPack;
  installed?: InstalledPack;
  states: Store<PackInstallStates>;
  tabIndex: 0 | -1;
  onInstall: (pack: PackManifest) => void;
  onRemove: (pack: InstalledPack) => void;
}

/** A pack of the catalog, and what can be done with it. */
export const PackRow = memo(function PackRow({
  pack,
  installed,
  states,
  tabIndex,
  onInstall,
  onRemove,
}: PackRowProps) {
  const { manifest, name, abbrev, series, author, description, targetFolder } = pack;
  const state = usePartOf(states, (all) => all.get(manifest.id));
  const nameId = useId();
  const isInstalling = state?.status === "installing";
  const hasUpdate = installed !== undefined && installed.version !== manifest.version;
  const canInstall = !isInstalling && (!installed || hasUpdate);
  const facts = [pack.size, pack.license, `v${pack.version}`].filter(Boolean);
  return (
    <div className={styles.row} style={riseDelay(pack.position)}>
      <div className={styles.text}>
        <p className={styles.kicker}>
          {[KIND_LABEL.get(manifest.kind), abbrev].filter(Boolean).join(" · ")}
          {series && <span className={styles.series}> · {series}</span>}
        </p>
        <h3 id={nameId} className={styles.name}>
          {name}
        </h3>
        {author && <p className={styles.author}>{author}</p>}
        {description && <p className={styles.description}>{description}</p>}
        <p className={styles.facts}>{facts.join(" · ")}</p>
        {targetFolder && (
          <p className={styles.facts}>
            Installs into <span className={styles.folder}>{targetFolder}/</span> — existing files
            are never overwritten.
          </p>
        )}
        {state?.status === "error" && (
          <p className={styles.error} role="alert">
            {state.error}
          </p>
        )}
      </div>
      <div className={styles.actions}>
        {/* One button, whatever it says: so it keeps the focus when an install begins or ends. */}
        <button
          type="button"
          className={canInstall ? "qm-button" : styles.settled}
          data-accent={hasUpdate || undefined}
          tabIndex={tabIndex}
          aria-disabled={!canInstall || undefined}
          aria-describedby={nameId}
          onClick={() => canInstall && onInstall(manifest)}
        >
          {isInstalling ? (
            <InstallProgress {...state} />
          ) : canInstall ? (
            [hasUpdate ? "Update" : "Install", pack.size].filter(Boolean).join(" · ")
          ) : (
            <InstalledBadge />
          )}
        </button>
        {installed && !isInstalling && (
          <RemoveButton variant="faint" tabIndex={tabIndex} onRemove={() => onRemove(installed)} />
        )}
      </div>
    </div>
  );
});

const PHASE_LABEL: Record<string, string> = { download: "Downloading", verify: "Verifying" };

function InstallProgress({ phase, progress }: { phase: string; progress: number }) {
  const percent = `${Math.round(progress * 100)}%`;
  return (
    <span className={styles.progress}>
      <span>{PHASE_LABEL[phase] ?? "Installing"}</span> <span>{percent}</span>
      <span className={styles.track}>
        <span className={styles.bar} style={{ transform: `scaleX(${progress})` }} />
      </span>
    </span>
  );
}

function InstalledBadge() {
  return (
    <span className={styles.badge}>
      <span className={styles.dot} />
      Installed
    </span>
  );
}

interface InstalledRowProps {
  pack: InstalledPack;
  position: number;
  tabIndex: 0 | -1;
  onRemove: (pack: InstalledPack) => void;
}

/** A pack that is installed, whether the catalog still has it or not. */
export function InstalledRow({ pack, position, tabIndex, onRemove }: InstalledRowProps) {
  const { kind, name, version, sizeBytes, installedAt } = pack;
  const date = new Date(installedAt).toLocaleDateString();
  return (
    <div className={styles.row} style={riseDelay(position)}>
      <div className={styles.text}>
        <p className={styles.kicker}>{KIND_LABEL.get(kind)}</p>
        <h3 className={styles.name}>{name}</h3>
        <p className={styles.facts}>
          v{version} · {formatSize(sizeBytes)} · installed {date}
        </p>
      </div>
      <div className={styles.actions}>
        <RemoveButton variant="prominent" tabIndex={tabIndex} onRemove={() => onRemove(pack)} />
      </div>
    </div>
  );
}

/** Rows rise one after another, up to the thirteenth. */
function riseDelay(position: number): CSSProperties {
  return { "--rise-delay": `${Math.min(position, 12) * 18}ms` } as CSSProperties;
}
