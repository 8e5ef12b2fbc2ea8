import { existsSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { addSite, findSite } from "../../../../test/support/addSite.ts";
import { askOrvel } from "../../../../test/support/askOrvel.ts";
import { openAt } from "../../../../test/support/openAt.ts";
import { Orvel } from "../../../../test/support/startOrvel.ts";

test(
  "while a site gets another database nobody can install WordPress there, and a crash changes nothing",
  { timeout: 90_000 },
  async () => {
    const script = join(import.meta.dirname, "testing", "emptyDatabase.ts");
    const killed = await Orvel.start({ launcher: ["sh", "-c", `exec "$0" --import '${script}' "$@"`] });
    const { id, httpPort } = await addSite(killed, "shop");
    const open = (page: string) => openAt(httpPort, `http://localhost:${httpPort}/${page}`);
    expect((await open("wp-admin/install.php")).text).toContain("already installed");

    killed.process.kill("SIGUSR2");
    await killed.printed("The database is empty.");
    // The site's web server is another one by now, and closes connections to the old one.
    await expect.poll(async () => (await open("wp-admin/install.php")).status).toBe(503);
    killed.process.kill("SIGKILL");
    await killed.ended();

    await using next = await Orvel.start({ home: killed.home });
    // In this moment, before the start could have put it back.
    await askOrvel(next, "mutation ($id: ID!) { startSite(id: $id) { id } }", { id });
    expect(existsSync(join(next.userDataPath, "unfinished-changes.json"))).toBe(false);
    expect((await findSite(next, "shop")).status).toBe("running");
    expect((await open("hello-world/")).text).toContain("<title>Hello world!");
  },
);
