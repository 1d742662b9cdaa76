import { type Browser, chromium } from "playwright-core";
import { findBrowser, NO_BROWSER_MESSAGE } from "../../main/host/chromium/browser.mjs";
import { endAtLast } from "./endings";

let browser: Promise<Browser> | undefined;

/** One headless browser for all tests of a file, as starting it takes a second. */
export function sharedBrowser(): Promise<Browser> {
  browser ??= launchBrowser();
  return browser;
}

async function launchBrowser(): Promise<Browser> {
  const executablePath = findBrowser();
  if (!executablePath) throw new Error(NO_BROWSER_MESSAGE);
  const launched = await chromium.launch({ executablePath });
  endAtLast(() => {
    browser = undefined;
    return launched.close();
  });
  return launched;
}
