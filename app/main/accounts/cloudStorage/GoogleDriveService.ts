import { endpoints } from "../../../shared/constants/endpoints.ts";
import { OAuthClient } from "../../platform/signIn/OAuthClient.ts";
import { CloudStorageService, type Collaborators, type Patience } from "./CloudStorageService.ts";

export class GoogleDriveService extends CloudStorageService {
  constructor(services: Collaborators, patience?: Patience) {
    const client = new OAuthClient({
      authorizationUrl: `${endpoints.googleAccounts}/o/oauth2/v2/auth`,
      tokenUrl: `${endpoints.googleTokens}/token`,
      clientId:
        process.env.ORVELWP_GOOGLE_DRIVE_CLIENT_ID ||
        "514209768352-x3mq8tzr2vk9fhw6n4pjd7cyb5ga1seu.apps.googleusercontent.com",
      // Google wants one from desktop applications too, though it knows that they can't keep it secret.
      clientSecret: process.env.ORVELWP_GOOGLE_DRIVE_CLIENT_SECRET || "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",
      scopes: ["drive.file", "userinfo.email", "userinfo.profile"].map(
        (name) => `https://www.googleapis.com/auth/${name}`,
      ),
      // Google gives the token for later only to those who ask for it, and only when it asks the user.
      parameters: { access_type: "offline", prompt: "consent" },
    });
    const provider = {
      slug: "googleDrive",
      name: "Google Drive",
      client,
      userInfo: { url: `${endpoints.googleApi}/oauth2/v2/userinfo`, method: "GET" },
      parseUserInfo: ({ sub, id, email, name }: Record<string, unknown>) => ({
        id: sub || id,
        email,
        displayName: name,
      }),
    } as const;
    super(services, provider, patience);
  }
}
