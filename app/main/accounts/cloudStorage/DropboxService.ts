import { endpoints } from "../../../shared/constants/endpoints.ts";
import { OAuthClient } from "../../platform/signIn/OAuthClient.ts";
import { CloudStorageService, type Collaborators, type Patience } from "./CloudStorageService.ts";

export class DropboxService extends CloudStorageService {
  constructor(services: Collaborators, patience?: Patience) {
    const client = new OAuthClient({
      authorizationUrl: `${endpoints.dropbox}/oauth2/authorize`,
      tokenUrl: `${endpoints.dropboxApi}/oauth2/token`,
      clientId: process.env.DROPBOX_CLIENT_ID || "q7hn3vzk8tm2rbx",
      // Without this, the access would end after some hours.
      parameters: { token_access_type: "offline" },
    });
    const provider = {
      slug: "dropbox",
      name: "Dropbox",
      client,
      userInfo: { url: `${endpoints.dropboxApi}/2/users/get_current_account`, method: "POST" },
      parseUserInfo: ({ account_id: id, email, name }: Record<string, unknown>) => ({
        id,
        email,
        displayName: (Object(name) as Record<string, unknown>).display_name,
      }),
    } as const;
    super(services, provider, patience);
  }
}
