import { orvelLogger } from "../../../../node/orvelLogger.ts";
import { getHubUrls } from "../../../../shared/constants/hub.ts";
import type { AccountsFloor } from "../../AccountsFloor.ts";
import { OrvelHubApiService } from "../OrvelHubApiService.ts";
import { OrvelHubClient } from "../OrvelHubClient.ts";

/** The service as it is for somebody who is signed in, without the sign-in. */
export function createHubApi(
  getAccessToken: () => string | undefined,
  sendIPCEvent: (...event: unknown[]) => void = () => {},
): OrvelHubApiService {
  const services = {
    orvelHubOAuth: {
      urls: getHubUrls(),
      sendWithToken: (send: (token?: string) => unknown) => send(getAccessToken()),
    },
    orvelLogger,
    sendIPCEvent,
  } as unknown as AccountsFloor;
  return new OrvelHubApiService(Object.assign(services, { orvelHubClient: new OrvelHubClient(services) }));
}
