import { confirm } from "../_modals/confirm.tsx";
import { beginTarnwellSignIn, handleTarnwellAuth, isTarnwellSignInOpen } from "./tarnwellSignIn.ts";

/**
 * Signs in to Tarnwell. Any web page can open such a link, and then the next push would go to somebody else's account.
 * So the user is asked, unless they have just begun to sign in.
 */
export async function receiveTarnwellLink(address: string): Promise<void> {
  if (!isTarnwellSignInOpen()) {
    await confirm({
      title: "Sign in to Tarnwell?",
      message:
        "A link wants to sign you in to a Tarnwell account. Your sites would be pushed there. Go on only if you have just signed in to Tarnwell yourself.",
      buttonText: "Sign in",
      cancelButtonText: "Cancel",
    });
    beginTarnwellSignIn();
  }
  return handleTarnwellAuth(address);
}
