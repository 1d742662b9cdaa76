/** What the system runs to start the program. Links and files follow behind "--". */
export interface StartCommand {
  /** Node.js. */
  program: string;
  script: string;
}
