import type { Api } from "../shared/bridge-contract";

declare global {
  interface Window {
    api: Api;
  }
}

/** The one way to the back end. */
export const api: Api = window.api;
