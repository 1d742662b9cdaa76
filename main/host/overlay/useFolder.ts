import { type RefObject, useEffect, useRef, useState } from "react";
import type { Destination, FileQuestions, Folder } from "../file-dialogs/records";

export type Ask = <Name extends keyof FileQuestions>(
  name: Name,
  ...args: Parameters<FileQuestions[Name]>
) => ReturnType<FileQuestions[Name]>;

/** The folder that a dialog shows, as it is on the disk. */
export function useFolder(first: Folder, ask: Ask, list: RefObject<HTMLElement | null>) {
  const [folder, setFolder] = useState(first);
  const [problem, setProblem] = useState<string | null>(null);
  const lastStep = useRef(0);

  // While the person was in another program, a file may have come.
  useEffect(() => {
    const dialogWindow = list.current?.ownerDocument.defaultView; // not the one that runs this
    const refresh = async () => {
      const destination = await ask("follow", ".", folder.path).catch(() => null);
      if (destination?.kind !== "folder") return;
      setFolder((shown) => (shown.path === folder.path ? destination.folder : shown));
    };
    dialogWindow?.addEventListener("focus", refresh);
    return () => dialogWindow?.removeEventListener("focus", refresh);
  }, [ask, list, folder.path]);

  /**
   * Takes a step that needs the host, such as following a path, and says where it has led. The outcome
   * counts unless the person has gone on meanwhile; a failure becomes the `problem`.
   */
  async function take(
    step: () => Promise<Destination>,
    arrive: (destination: Destination) => void,
  ): Promise<void> {
    const number = ++lastStep.current;
    setProblem(null);
    try {
      const destination = await step();
      if (number === lastStep.current) arrive(destination);
    } catch (error) {
      if (number === lastStep.current) setProblem((error as Error).message);
    }
  }

  return { folder, setFolder, problem, setProblem, take };
}
