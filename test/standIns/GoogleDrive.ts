import { cloudStorageCallbacks, storeLocally } from "./cloudStorage.ts";
import { SignIn } from "./SignIn.ts";
import { type Routes, sendJson, StandIn } from "./StandIn.ts";

/** Google's accounts, and a folder in which rclone stores what it would send there. */
export class GoogleDrive extends StandIn {
  readonly signIn = new SignIn(
    {
      service: "Google",
      clients: ["514209768352-x3mq8tzr2vk9fhw6n4pjd7cyb5ga1seu.apps.googleusercontent.com"],
      callbacks: cloudStorageCallbacks,
      scopes: ["drive.file", "userinfo.email", "userinfo.profile"].map(
        (name) => `https://www.googleapis.com/auth/${name}`,
      ),
      hasSecret: true,
      lifetimeSeconds: 3600,
      // Who has agreed before gets none unless they are asked again.
      asksForRefreshToken: (query) => query.get("access_type") === "offline" && query.get("prompt") === "consent",
    },
    [
      { id: "1001", email: "ann@example.test", name: "Ann Baker", given_name: "Ann", family_name: "Baker" },
      { id: "1002", email: "bea@example.test", name: "Bea Miller", given_name: "Bea", family_name: "Miller" },
    ],
  );
  readonly routes: Routes = {
    ...this.signIn.listRoutes("googleAccounts/o/oauth2/v2/auth", "googleTokens/token"),
    "GET googleApi/oauth2/v2/userinfo": (request) => {
      const account = this.signIn.findAccount(request);
      return account ? sendJson(account) : sendJson({ error: { code: 401, message: "Invalid Credentials" } }, 401);
    },
  };

  override get environment(): Record<string, string> {
    return storeLocally("GOOGLEDRIVE", this.folder);
  }
}
