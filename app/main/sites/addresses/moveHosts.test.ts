import { Readable } from "node:stream";
import { text } from "node:stream/consumers";
import { expect, test } from "vitest";
import { moveHosts } from "./moveHosts.ts";

const phpText = (content: string) => `s:${Buffer.byteLength(content)}:"${content}";`;
const list = (...items: string[]) => `a:${items.length}:{${items.map((item, index) => `i:${index};${item}`).join("")}}`;

/** A dump with the address in all that WordPress and its plug-ins store. */
function writeDump(host: string): string {
  const values = [
    `https://${host}`,
    `<a href="//${host}/">Brötchen's \\</a> http://${host}/?a=1`,
    String.raw`[{"url":"https:\/\/${host}\/rolls"}]`,
    list(phpText(`http://${host}/brötchen`), "N;", "b:1;", "d:1.5;", phpText('";s:1:"'), "i:7;"),
    list(phpText(list(phpText(`http://${host}`), phpText("x"))), "a:0:{}"),
    `O:8:"stdClass":1:{s:4:"link";${phpText(`http://${host}/`)}}`,
    // Others, and a list that PHP can't read either.
    "http://localhost:100050 http://localhost:10005.example localhost:10005",
    'a:1:{i:0;s:3:"http://localhost:10005";}',
  ];
  const rows = values.map((value) => `INSERT INTO \`it's\` VALUES (1,NULL,'${value.replace(/["'\\]/g, "\\$&")}','');`);
  const control = String.raw`INSERT INTO wp_posts VALUES ('\0\r\n\Z //${host}',_binary '');`;
  return ["-- Host: //localhost:10005", ...rows, control, ""].join("\n");
}

/** Servers write a statement for each row, or one for many: with all rows in its line, or each in its own. */
const joinings = {
  none: (dump: string) => dump,
  MySQL: (dump: string) => dump.replaceAll(/;\nINSERT INTO `it's` VALUES /g, ","),
  MariaDB: (dump: string) =>
    dump.replaceAll(/;\nINSERT INTO `it's` VALUES /g, ",\n").replace("` VALUES (", "` VALUES\n("),
};

test.each([
  ["none", "bakery.local"],
  ["MySQL", "a.test"],
  ["MariaDB", "bakery.local"],
] as const)("addresses move whatever they stand in, with the rows joined by %s", async (way, newHost) => {
  const write = (host: string) => joinings[way](writeDump(host));
  const pieces = Readable.from(
    write("localhost:10005")
      .match(/[^]{1,100}/g)!
      .map((piece) => Buffer.from(piece)),
  );
  expect(await text(pieces.pipe(moveHosts(["localhost:10005", newHost], newHost)))).toBe(write(newHost));
});

test.each([
  ["varchar(30)", 10],
  ["varbinary(30)", 5],
  ["tinytext", 117],
  ["tinyblob", 117],
])("an address stays as it is if the new one would be cut off in its column, a %s", async (type, room) => {
  const write = (...hosts: string[]) => {
    const [fitting, longer, elsewhere] = hosts.map(
      (host, index) => `'http://${host}/\\'${"ö".repeat(index === 0 ? room : room + 1)}'`,
    );
    const definition = `CREATE TABLE \`visits\` (\n  \`url\` ${type},\n  \`page\` longtext\n);`;
    return `${definition}\nINSERT INTO \`visits\` VALUES (${fitting},''),\n(${longer},${elsewhere});\n`;
  };
  const dump = Readable.from([Buffer.from(write("a.test", "a.test", "a.test"))]);
  const moved = await text(dump.pipe(moveHosts(["a.test"], "bakery.test")));
  expect(moved).toBe(write("bakery.test", "a.test", "bakery.test"));
});

test.each([
  ["in one line", " "],
  ["in lines of their own", "\n"],
])("rows %s find their columns by the names that a dump gives", async (_case, end) => {
  const write = (host: string) => `CREATE TABLE \`visits\` (
  \`start\` varchar(5) GENERATED ALWAYS AS (left(\`page\`,5)) VIRTUAL,
  \`the\`\`url\` varchar(15) DEFAULT NULL,
  \`kind\` enum('http://a.test','other') DEFAULT NULL,
  \`page\` longtext DEFAULT NULL
);
INSERT INTO \`visits\` (\`page\`, \`the\`\`url\`, \`kind\`) VALUES${end}('http://${host}/1,(2','http://a.test/1','http://a.test');
`;
  const moved = await text(Readable.from([Buffer.from(write("a.test"))]).pipe(moveHosts(["a.test"], "bakery.test")));
  expect(moved).toBe(write("bakery.test"));
});
