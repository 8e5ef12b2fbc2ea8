import { type Routes, sendJson, StandIn } from "./StandIn.ts";

/** The list of what pushes and pulls leave out. */
export class TransferExclusions extends StandIn {
  /** Unlike the list that ships, it has something that only this service knows. */
  patterns: unknown = ["wp-config.php", "_velprivate/", ".git/", "wp-content/only-here/"];
  readonly routes: Routes = { "GET transferExclusions/": () => sendJson(this.patterns) };
}
