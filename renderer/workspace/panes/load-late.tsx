import { type ComponentType, useEffect } from "react";
import { Store, useStore } from "../../stores/store";
import { tryWithToast } from "../../ui/toasts";

/**
 * A component whose code is fetched when it is first shown. Unlike React's own `lazy`, which holds a
 * component back for 300 ms once its place was seen empty, it shows as soon as it is there.
 */
export function loadLate<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): ComponentType<Props> {
  const loaded = new Store<ComponentType<Props> | null>(null);
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each, as its module loads
  return function LoadedLate(props) {
    const Component = useStore(loaded);
    useEffect(() => {
      if (loaded.getState()) return;
      void tryWithToast(load).then((component) => loaded.setState(component));
    }, []);
    return Component && <Component {...props} />;
  };
}
