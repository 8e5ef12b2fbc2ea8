import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { moveHosts } from "./moveHosts.ts";

const text = (content: string) => `s:${Buffer.byteLength(content)}:"${content}";`;
const list = (...items: string[]) => `a:${items.length}:{${items.map((item, index) => `i:${index};${item}`).join("")}}`;

/** A dump with the address in all that WordPress and its plug-ins store. */
function writeDump(host: string): string {
  const values = [
    `https://${host}`,
    `<a href="//${host}/">Brötchen's \\</a> http://${host}/?a=1`,
    String.raw`[{"url":"https:\/\/${host}\/rolls"}]`,
    list(text(`http://${host}/brötchen`), "N;", "b:1;", "d:1.5;", text('";s:1:"'), "i:7;"),
    list(text(list(text(`http://${host}`), text("x"))), "a:0:{}"),
    `O:8:"stdClass":1:{s:4:"link";${text(`http://${host}/`)}}`,
    // Others, and a list that PHP can't read either.
    "http://localhost:100050 http://localhost:10005.example localhost:10005",
    'a:1:{i:0;s:3:"http://localhost:10005";}',
  ];
  const rows = values.map((value) => `INSERT INTO \`it's\` VALUES (1,NULL,'${value.replace(/["'\\]/g, "\\$&")}','');`);
  const control = String.raw`INSERT INTO wp_posts VALUES ('\0\r\n\Z //${host}',_binary '');`;
  return ["-- Host: //localhost:10005", ...rows, control, ""].join("\n");
}

test.each(["bakery.local", "a.test"])("addresses move to %s, whatever they stand in", async (newHost) => {
  const folder = await mkdtemp(join(tmpdir(), "orvel-hosts-"));
  const file = join(folder, "dump.sql");
  await writeFile(file, writeDump("localhost:10005"));
  await moveHosts(file, ["localhost:10005", newHost], newHost);
  expect(await readFile(file, "utf8")).toBe(writeDump(newHost));
  await rm(folder, { recursive: true });
});
