/** The places the back end works in; set once when the program starts. */
export interface AppFolders {
  /** Settings, recent studies, snapshots, packs: what belongs to the person, not to a study. */
  userData: string;
  /** Where new studies are made unless the person says otherwise. */
  documents: string;
  /** What ships with the program: the built-in text, the starter study, the changelog. */
  resources: string;
}

let current: AppFolders | null = null;

export function setAppFolders(folders: AppFolders): void {
  current = folders;
}

export function appFolders(): AppFolders {
  if (!current) throw new Error("The program's folders are not set yet");
  return current;
}
