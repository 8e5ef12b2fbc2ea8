import { type Routes, sendJson, StandIn } from "./StandIn.ts";

/** The feed of the application's releases. */
export class Releases extends StandIn {
  /** The newest one. This one is no news to anybody. */
  version = "1.0.0";
  notes = "<h1>Faster</h1>";
  readonly routes: Routes = {
    "GET downloads/stable/updates.json": () => {
      const update = `${this.addresses.downloads}/release.json`;
      return sendJson({ "darwin-x64-production": { update } });
    },
    "GET downloads/release.json": () => {
      const { downloads } = this.addresses;
      return sendJson({ version: this.version, url: `${downloads}/orvel.exe`, changelogUrl: `${downloads}/notes` });
    },
    "GET downloads/notes": () => ({ body: this.notes }),
  };
}
