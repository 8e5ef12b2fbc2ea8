import type { Browser } from "playwright-core";

/** Signs in on a page that the application has opened in the user's browser, and returns what stands there at the end. */
export async function answerSignIn(
  browser: Browser,
  address: string,
  decision: "Allow" | "Deny",
  account = "ann@example.test",
): Promise<string | null> {
  const signIn = await browser.newPage();
  await signIn.goto(address);
  await signIn.getByLabel("Account").selectOption(account);
  await signIn.getByRole("button", { name: decision }).click();
  const result = await signIn.getByRole("heading").textContent();
  await signIn.close();
  return result;
}
