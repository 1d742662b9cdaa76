import { useEffect, useEffectEvent, useRef, useState } from "react";
import type { InstalledPack, PackManifest, PackProgressEvent } from "../../shared/library";
import { isSamePath } from "../../shared/paths";
import { api } from "../api";
import { Store } from "../stores/store";
import { errorText } from "../ui/error-text";
import { followProgress, forgetInstalling, type PackInstallStates } from "./install-states";
import { listShownPacks, type ShownPack } from "./shown-packs";

/** The catalog, what is installed and what is being installed. All of it stays while `open` is false. */
export function usePackLibrary(open: boolean, studyRoot: string) {
  /** `null` until a catalog has come. */
  const [catalog, setCatalog] = useState<readonly ShownPack[] | null>(null);
  const [installed, setInstalled] = useState<readonly InstalledPack[]>([]);
  const [isLoading, setIsLoading] = useState(false);
  const [loadError, setLoadError] = useState<string | null>(null);
  /** Only the row of a pack follows its state: an install tells of each piece that comes. */
  const [states] = useState(() => new Store<PackInstallStates>(new Map()));
  const lastFetch = useRef(0);

  const follow = (event: PackProgressEvent) =>
    states.setState(followProgress(states.getState(), event));

  async function refreshCatalog(): Promise<void> {
    const fetch = ++lastFetch.current;
    setIsLoading(true);
    setLoadError(null);
    try {
      const answer = await api.library.fetchCatalog();
      if (fetch === lastFetch.current) setCatalog(listShownPacks(answer));
    } catch (error) {
      if (fetch === lastFetch.current) setLoadError(errorText(error));
    }
    if (fetch === lastFetch.current) setIsLoading(false);
  }

  /** Notes that lie in another study can be had here, too. */
  async function refreshInstalled(): Promise<void> {
    const packs = await api.library.listInstalled().catch(() => []);
    setInstalled(packs.filter((pack) => isSamePath(pack.studyRoot ?? studyRoot, studyRoot)));
  }

  const begin = useEffectEvent(() => {
    let wanted = true;
    states.setState(forgetInstalling(states.getState()));
    void api.library
      .migrateFolders(studyRoot)
      .catch(() => {}) // the next opening tries again
      .then(() => {
        if (!wanted) return;
        void refreshCatalog();
        void refreshInstalled();
      });
    const unfollow = api.library.onProgress((event) => {
      follow(event);
      if (event.phase === "done") void refreshInstalled();
    });
    return () => {
      wanted = false;
      unfollow();
    };
  });
  useEffect(() => {
    if (open) return begin();
  }, [open]);

  function install(pack: PackManifest): void {
    const { id: packId } = pack;
    follow({ packId, phase: "download", progress: 0 });
    api.library.install(pack, studyRoot).catch((error) => {
      follow({ packId, phase: "error", progress: 0, message: errorText(error) });
    });
  }

  return {
    catalog,
    installed,
    isLoading,
    loadError,
    states,
    refreshCatalog,
    refreshInstalled,
    install,
  };
}
