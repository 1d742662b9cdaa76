import { registerAllTools } from "../../main/ai/tools/all-tools";
import { setAppFolders } from "../../main/frame/folders";
import { walkMarkdownFiles } from "../../main/notes/walk";
import { readFiles } from "../../main/study/note-files";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { callTool, makeToolContext } from "../../test/harness/tool-context";
import { PROJECT } from "../project.mjs";
import { middleOfFive, timeOf } from "./busy-time";
import { type BenchRow, once } from "./row";
import { copyGeneratedStudy } from "./study-generator";

const provideStudy = once(async () => {
  const userData = await makeTemporaryFolder("file");
  setAppFolders({ userData, documents: userData, resources: `${PROJECT}/resources` });
  registerAllTools();
  return makeToolContext({ studyRoot: await copyGeneratedStudy() });
});

export const rows: BenchRow[] = [
  {
    what: "the assistant's search through all notes, beside reading them",
    limit: 2,
    unit: "×",
    async measure() {
      const { studyRoot } = await provideStudy();
      const read = async () => readFiles(await walkMarkdownFiles(studyRoot));
      return middleOfFive(async () => {
        const searching = await timeOf(() => search("search_notes", "no such words"));
        return searching / (await timeOf(read));
      });
    },
  },
  {
    what: "the assistant's search through the Bible",
    limit: 100,
    unit: "ms",
    async measure() {
      await search("search_bible", "love enemies"); // loads the text
      return middleOfFive(() => timeOf(() => search("search_bible", "love enemies")));
    },
  },
  {
    what: "the back end's longest pause in a search of the assistant",
    limit: 50,
    unit: "ms",
    // The least of some, as other programs make pauses too.
    measure: async () => Math.min(...[await findPause(), await findPause(), await findPause()]),
  },
];

/** How long nothing else went on, at worst. */
async function findPause(): Promise<number> {
  let longest = 0;
  let last = performance.now();
  const timer = setInterval(() => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  }, 1);
  await search("search_notes", "no such words");
  await search("search_bible", "love enemies");
  clearInterval(timer);
  return longest;
}

async function search(tool: string, query: string): Promise<void> {
  const { ok, result } = await callTool(await provideStudy(), tool, { query });
  if (!ok) throw new Error(result);
}
