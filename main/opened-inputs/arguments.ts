import { resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { isMarkdownName } from "../../shared/paths";
import { optionsOf } from "../frame/options.mjs";
import type { Launch } from "../frame/single-instance";
import { isQuillmarshProtocol } from "./deep-links";

/** What a launch asks to open. */
export interface OpenedInputs {
  /** Notes, with their full paths. */
  paths: string[];
  /** As they were written. */
  links: string[];
}

/** Finds the notes and links among the arguments of a launch; all else is passed over. */
export function collectInputs({ args, workingFolder }: Launch): OpenedInputs {
  const options = optionsOf(args);
  const inputs = [
    ...options.filter((arg) => !arg.startsWith("-")),
    ...args.slice(options.length + 1),
  ];
  const links = inputs.filter(isQuillmarshProtocol);
  const paths = inputs
    .filter((input) => !isQuillmarshProtocol(input))
    .map(readFileUrl)
    .filter(isMarkdownName)
    .map((path) => resolve(workingFolder, path));
  return { paths, links };
}

/** File managers on Linux name files by their address. */
function readFileUrl(input: string): string {
  if (!/^file:/i.test(input)) return input;
  try {
    return fileURLToPath(input);
  } catch {
    return ""; // it lies on another machine
  }
}
