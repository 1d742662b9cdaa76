import { type ComponentType, useEffect, useState } from "react";
import { Store, useStore } from "../stores/store";
import { tryWithToast } from "./toasts";

/**
 * A component whose code is fetched when it is first shown. Unlike React's own `lazy`, which holds a
 * component back for 300 ms once its place was seen empty, it shows as soon as it is there. `Meanwhile`
 * stands in its place until then.
 */
export function loadLate<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Meanwhile?: ComponentType,
): ComponentType<Props> {
  const loaded = new Store<ComponentType<Props> | null>(null);
  return function LoadedLate(props) {
    const Component = useStore(loaded);
    const [hasFailed, setHasFailed] = useState(false);
    useEffect(() => {
      if (loaded.getState()) return;
      void tryWithToast(load).then((component) => {
        loaded.setState(component);
        setHasFailed(!component);
      });
    }, []);
    if (Component) return <Component {...props} />;
    return Meanwhile && !hasFailed && <Meanwhile />;
  };
}
