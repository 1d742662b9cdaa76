import { existsSync } from "node:fs";
import { join } from "node:path";
import type { BrowserContext, Page } from "playwright-core";
import { build } from "vite";
import { CONTENT_POLICY } from "../../main/frame/page-server";
import { PROJECT } from "../../scripts/project.mjs";
import { ATTACHMENT_PAGE_PREFIX } from "../../shared/attachment-url";
import {
  type Api,
  BRIDGE_CONTRACT,
  type EventName,
  type Payload,
} from "../../shared/bridge-contract";
import { sharedBrowser } from "./browser";
import { endAfterwards, endAtLast } from "./endings";
import { makeTemporaryFolder } from "./temporary-folder";

/** Nothing listens there, the test answers. Pages of "localhost" may use all that windows may. */
const ORIGIN = "http://localhost";
const PAGE_HEADERS = {
  "Content-Type": "text/html; charset=utf-8",
  "Content-Security-Policy": CONTENT_POLICY,
};

type AnyFunction = (...args: unknown[]) => unknown;

type PropsOf<Component> = object &
  (Component extends (props: infer Props) => unknown
    ? Props
    : Component extends new (
          props: infer Props,
        ) => unknown
      ? Props
      : never);

interface MountOptions<Props> {
  /** Plain data, and functions, which then run in the test. */
  props?: Props;
  /** The back end as the component finds it. What the test leaves out fails. */
  api?: { [Family in keyof Api]?: Partial<Api[Family]> };
  theme?: "dark" | "light";
  size?: { width: number; height: number };
  /** A browser of its own, whose pages have their size. As a rule all components share one. */
  browser?: BrowserContext;
}

interface MountedComponent<Props> {
  page: Page;
  /** Draws the component with other props. */
  setProps(props: Props): Promise<void>;
  /** Sends an event as the back end does. */
  broadcast<Name extends EventName>(name: Name, ...payload: Payload<Name>): Promise<void>;
}

/**
 * Puts a component on an empty page with the program's styles, in a real browser:
 *
 *     const { page } = await mountComponent(() => import("./Outline"), "Outline", { props: { text } });
 *
 * A component that needs others around or inside it gets a small one for the test, in a file beside
 * it, which puts them together and is mounted in its place.
 */
export async function mountComponent<Module extends object, Name extends keyof Module & string>(
  load: () => Promise<Module>,
  name: Name,
  options: MountOptions<PropsOf<Module[Name]>> = {},
): Promise<MountedComponent<PropsOf<Module[Name]>>> {
  const { props, api = {}, theme = "dark", size = { width: 800, height: 600 } } = options;
  const folder = await bundleStage(modulePath(load));
  const page = await (options.browser?.newPage() ??
    (await sharedBrowser()).newPage({ viewport: size }));
  endAfterwards(() => page.close());
  page.on("pageerror", (error) => console.error("[page]", error));

  await page.route(`${ORIGIN}/**`, (route) => {
    const { pathname } = new URL(route.request().url());
    if (pathname === "/") return route.fulfill({ headers: PAGE_HEADERS, body: stagePage(theme) });
    if (pathname.startsWith(ATTACHMENT_PAGE_PREFIX)) return route.fulfill({ body: "damaged" });
    const path = join(folder, decodeURIComponent(pathname));
    return route.fulfill(existsSync(path) ? { path } : { status: 404 });
  });
  const answers = apiAnswers(api);
  await page.exposeFunction("askBackEnd", (request: string, args: unknown[]) => {
    const answer = answers.get(request);
    if (!answer) throw new Error(`The test has no answer to "${request}"`);
    return answer(...args);
  });
  const functions = new Map<string, AnyFunction>();
  await page.exposeFunction("callProp", (prop: string, args: unknown[]) =>
    functions.get(prop)?.(...args),
  );

  const setProps = async (next: object = {}) => {
    const data: Record<string, unknown> = {};
    functions.clear();
    for (const [prop, value] of Object.entries(next)) {
      if (typeof value === "function") functions.set(prop, value as AnyFunction);
      else data[prop] = value;
    }
    const drawing = { name, data, functions: Array.from(functions.keys()) };
    await page.evaluate((drawing) => window.drawOnStage(drawing), drawing);
  };
  await page.goto(ORIGIN);
  await page.waitForFunction(() => "drawOnStage" in window);
  await setProps(props);
  return {
    page,
    setProps,
    broadcast: (event, ...payload) =>
      page.evaluate(([event, payload]) => window.receiveEvent(event, payload), [
        event,
        payload,
      ] as const),
  };
}

function stagePage(theme: string): string {
  return `<!doctype html>
<html lang="en" data-theme="${theme}">
  <link rel="stylesheet" href="/style.css">
  <script type="module" src="/stage.js"></script>
  <body><div id="root"></div></body>
</html>`;
}

/** The test's functions by the names of the requests that they answer. */
function apiAnswers(api: object): Map<string, AnyFunction> {
  const contract = BRIDGE_CONTRACT as Record<string, Record<string, { name: string }>>;
  return new Map(
    Object.entries(api).flatMap(([family, methods]) =>
      Object.entries(methods).map(([method, answer]) => [
        contract[family]?.[method]?.name ?? "",
        answer as AnyFunction,
      ]),
    ),
  );
}

/**
 * The path in `() => import("…")`, from the project's folder. The function is never called: the
 * module belongs into the page, and naming it like this keeps its types and its name in the editor.
 */
function modulePath(load: () => unknown): string {
  const path = /import\w*\(\s*["'](\/[^"']+)["']/.exec(load.toString())?.[1];
  if (!path) throw new Error(`This names no module of the project: ${load}`);
  return join(PROJECT, path);
}

const bundles = new Map<string, Promise<string>>();

/** The folder with the stage and the module on it; made once for all tests of a file. */
function bundleStage(module: string): Promise<string> {
  const bundle = bundles.get(module) ?? bundleAnew(module);
  bundles.set(module, bundle);
  return bundle;
}

async function bundleAnew(module: string): Promise<string> {
  const entry = "stage-entry";
  // The stage comes first, as some modules call the back end while they load.
  const code = [
    `import { openStage } from ${JSON.stringify(join(import.meta.dirname, "stage.ts"))};`,
    `import * as module from ${JSON.stringify(module)};`,
    "openStage(module);",
  ].join("\n");
  const folder = await makeTemporaryFolder("file");
  endAtLast(() => bundles.delete(module)); // as its folder goes
  await build({
    configFile: false,
    logLevel: "warn",
    root: PROJECT,
    publicDir: false,
    plugins: [
      {
        name: "stage",
        resolveId: (id) => (id === entry ? id : null),
        load: (id) => (id === entry ? code : null),
      },
    ],
    build: {
      outDir: folder,
      emptyOutDir: false,
      minify: false,
      cssCodeSplit: false,
      assetsInlineLimit: 0,
      rolldownOptions: {
        input: entry,
        external: [/^@excalidraw\//], // stages with panes know canvases, but show none
        output: { entryFileNames: "stage.js", assetFileNames: "[name][extname]" },
      },
    },
  });
  return folder;
}
