import "../../renderer/styles/index.css";
import { type ComponentType, createElement } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { createApi } from "../../bridge/api";

// The page's half of `mountComponent`.

interface Drawing {
  name: string;
  data: Record<string, unknown>;
  /** The names of the props that are functions of the test. */
  functions: string[];
}

declare global {
  interface Window {
    askBackEnd(request: string, args: unknown[]): Promise<unknown>;
    callProp(prop: string, args: unknown[]): Promise<unknown>;
    receiveEvent(event: string, payload: unknown[]): void;
    drawOnStage(drawing: Drawing): void;
  }
}

const subscriptions = new Set<{ event: string; handler: (...payload: unknown[]) => void }>();

window.api = createApi({
  request: (name, args) => window.askBackEnd(name, args),
  send: (name, payload) => void window.askBackEnd(name, payload),
  subscribe(event, handler) {
    const subscription = { event, handler };
    subscriptions.add(subscription);
    return () => subscriptions.delete(subscription);
  },
});

window.receiveEvent = (event, payload) => {
  for (const subscription of subscriptions) {
    if (subscription.event === event) subscription.handler(...payload);
  }
};

/** Lets the test draw the components that the module exports. */
export function openStage(module: Record<string, unknown>): void {
  const root = createRoot(document.getElementById("root") as HTMLElement);
  // The same function at each drawing, as a component may compare them.
  const callers = new Map<string, (...args: unknown[]) => Promise<unknown>>();
  window.drawOnStage = ({ name, data, functions }) => {
    const props = { ...data };
    for (const prop of functions) {
      const caller =
        callers.get(prop) ?? ((...args) => window.callProp(prop, args.filter(canTravel)));
      callers.set(prop, caller);
      props[prop] = caller;
    }
    flushSync(() => root.render(createElement(module[name] as ComponentType, props)));
  };
}

/** React's own events stay in the page. */
function canTravel(arg: unknown): boolean {
  return !(typeof arg === "object" && arg !== null && "nativeEvent" in arg);
}
