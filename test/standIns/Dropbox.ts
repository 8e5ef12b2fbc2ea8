import { cloudStorageCallbacks, storeLocally } from "./cloudStorage.ts";
import { SignIn } from "./SignIn.ts";
import { type Routes, sendJson, StandIn } from "./StandIn.ts";

/** Dropbox's accounts, and a folder in which rclone stores what it would send there. */
export class Dropbox extends StandIn {
  readonly signIn = new SignIn(
    {
      service: "Dropbox",
      clients: ["q7hn3vzk8tm2rbx"],
      callbacks: cloudStorageCallbacks,
      lifetimeSeconds: 14_400,
      asksForRefreshToken: (query) => query.get("token_access_type") === "offline",
    },
    [
      { id: "dbid:AAAnn", email: "ann@example.test", name: "Ann Baker" },
      { id: "dbid:AABea", email: "bea@example.test", name: "Bea Miller" },
    ],
  );
  readonly routes: Routes = {
    ...this.signIn.listRoutes("dropbox/oauth2/authorize", "dropboxApi/oauth2/token"),
    "POST dropboxApi/2/users/get_current_account": (request) => {
      const account = this.signIn.findAccount(request);
      if (!account) return sendJson({ error_summary: "invalid_access_token/..." }, 401);
      // Without a type, there need not be a body.
      if (request.headers["content-type"] && request.body !== "null") {
        return { status: 400, body: "request body: could not decode input as JSON" };
      }
      const { id, email, name } = account;
      return sendJson({ account_id: id, email, name: { display_name: name } });
    },
  };

  override get environment(): Record<string, string> {
    return storeLocally("DROPBOX", this.folder);
  }
}
