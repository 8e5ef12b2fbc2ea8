import { execFileSync } from "node:child_process";
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { getLogger } from "../../../shared/logging.ts";
import { Site } from "../../../shared/models/Site.ts";
import type { SiteMessage } from "../../../shared/types/SiteMessage.ts";
import { Exporter } from "./Exporter.ts";

let folder: string;
let site: Site;
let dest: string;
const showProgress = vi.fn<(message: SiteMessage) => void>();

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-exporter-"));
  dest = join(folder, "shop.zip");
  site = new Site({ id: "shop", name: "Shop", path: join(folder, "shop"), services: {} });
  mkdirSync(site.path);
});
afterEach(() => {
  rmSync(folder, { recursive: true });
  showProgress.mockClear();
});

const write = (files: Record<string, string | Buffer>) => {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(site.path, name)), { recursive: true });
    writeFileSync(join(site.path, name), content);
  }
};
const createExporter = (ignoredPatterns = "", foreignPaths = [dest]) =>
  new Exporter({
    site,
    folder: site.longPath,
    dest,
    ignoredPatterns,
    foreignPaths,
    showProgress,
    logger: getLogger({}),
  });

/** Unpacks the archive with a common program, which also checks it. */
function unzip(): string {
  const unpacked = join(folder, "unpacked");
  execFileSync("unzip", ["-q", dest, "-d", unpacked]);
  execFileSync("python3", ["-m", "zipfile", "-t", dest]);
  return unpacked;
}

test("the archive holds the site's files, folders and links, and its record", async () => {
  // Longer than what is compressed at once, and with repetitions across all borders.
  const long = Buffer.concat(
    Array.from({ length: 30_000 }, (_, index) => Buffer.from(`Line ${index % 777} of many. `)),
  );
  const files = {
    "app/public/Brötchen 🍞.txt": "Rye",
    "app/public/long.sql": long,
    "app/public/long.jpg": long,
    "app/public/empty.php": "",
    "app/public/.htaccess": "Deny",
  };
  write(files);
  chmodSync(join(site.path, "app/public/.htaccess"), 0o750);
  mkdirSync(join(site.path, "logs"));
  const record = JSON.stringify(site);
  site.liveLinkSettings = { subdomain: "shop", basicAuthUsername: "guest", basicAuthPassword: "cake" };
  await createExporter().run();
  // It has the site's passwords in it.
  expect(statSync(dest).mode & 0o077).toBe(0);
  const unpacked = unzip();
  for (const [name, content] of Object.entries(files)) {
    const isSame = readFileSync(join(unpacked, name)).equals(Buffer.from(content));
    expect([name, isSame]).toEqual([name, true]);
  }
  expect(statSync(join(unpacked, "app/public/.htaccess")).mode & 0o777).toBe(0o750);
  expect(existsSync(join(unpacked, "logs"))).toBe(true);
  expect(readFileSync(join(unpacked, "orvel-site.json"), "utf8")).toBe(record);
  expect(statSync(dest).size).toBeLessThan(long.length * 1.1);
  expect(showProgress.mock.calls[0]).toEqual([{ label: "Compressing files", stripes: true }]);
  expect(showProgress.mock.calls[1]).toEqual([
    { label: "Compressing files", progressText: "7 files remaining", progress: 12.5 },
  ]);
});

test("links lead to the same files wherever the archive is unpacked, and nowhere else", async () => {
  write({ "app/public/uploads/menu.txt": "Rye" });
  const links = {
    relative: "uploads/menu.txt",
    absolute: join(site.path, "app/public/uploads"),
    container: "/app/public/uploads/menu.txt",
    outside: folder,
    neighbour: `${site.path}-2`,
    broken: "gone.txt",
  };
  mkdirSync(links.neighbour);
  for (const [name, target] of Object.entries(links)) symlinkSync(target, join(site.path, "app", "public", name));
  await createExporter().run();
  const unpacked = join(unzip(), "app", "public");
  expect(["relative", "absolute", "container"].map((name) => readlinkSync(join(unpacked, name)))).toEqual([
    "uploads/menu.txt",
    "uploads",
    "uploads/menu.txt",
  ]);
  expect(["outside", "neighbour", "broken"].filter((name) => existsSync(join(unpacked, name)))).toEqual([]);
});

describe("the filter", () => {
  const names = [
    "app/public/old.zip",
    "app/public/.git/config",
    "app/public/node_modules/a.js",
    "app/public/quillmark-site.json",
    "app/sql/dump.zip",
    "conf/php.zip",
    "config-backup/a.zip",
    "orvel-site.json",
  ];

  test.each([
    ["", ["app/public/quillmark-site.json", "orvel-site.json"]],
    [" *.zip ,, *.gz,", ["app/public/old.zip", "app/public/quillmark-site.json", "orvel-site.json"]],
    [".*", ["app/public/.git", "app/public/quillmark-site.json", "orvel-site.json"]],
    ["node_modules", ["app/public/node_modules", "app/public/quillmark-site.json", "orvel-site.json"]],
    ["/app/public/**", [...names.slice(0, 4), "app/public/.git", "app/public/node_modules", "orvel-site.json"]],
  ])("%j leaves out %j", (filter, leftOut) => {
    write(Object.fromEntries(names.map((name) => [name, ""])));
    const all = [...names, "app/public/.git", "app/public/node_modules"];
    const files = createExporter(filter)
      .getFiles()
      .map((path) => path.slice(site.path.length + 1));
    expect(all.filter((name) => !files.includes(name)).toSorted()).toEqual(leftOut.toSorted());
  });
});

test("an archive in the site's own folder does not take in itself", async () => {
  write({ "conf/shop.zip": "The last archive", "conf/new/notes.txt": "" });
  // People may choose the place on another way than the application knows the site by.
  const link = join(folder, "link");
  symlinkSync(site.path, link);
  const exporter = createExporter("", [join(link, "conf", "shop.zip"), join(link, "conf", "new")]);
  expect(exporter.getFiles()).toEqual([join(site.path, "conf")]);
});

test("files that a running site removes meanwhile are left out", async () => {
  write({ "cache/1.html": "", "index.php": "" });
  const exporter = createExporter();
  const files = exporter.getFiles();
  rmSync(join(site.path, "cache"), { recursive: true });
  exporter.getFiles = () => files;
  await exporter.run();
  const unpacked = unzip();
  expect([existsSync(join(unpacked, "cache")), existsSync(join(unpacked, "index.php"))]).toEqual([false, true]);
});

// Other systems don't take such names.
test.runIf(process.platform === "linux")(
  "a file with a name that can't be read is not left out in silence",
  async () => {
    writeFileSync(Buffer.from(join(site.path, "Gr\u00FCn.txt"), "latin1"), "Rye");
    await expect(createExporter().run()).rejects.toThrow("is not in UTF-8");
    rmSync(dest);
    await createExporter("Gr?n.txt").run();
  },
);

test("files of more than 4 GB can be unpacked, and what follows them", { timeout: 180_000 }, async () => {
  const size = 2 ** 32 + 1;
  write({ "huge.sql": "", "later.txt": "Rye" });
  truncateSync(join(site.path, "huge.sql"), size);
  await createExporter().run();
  const run = (program: string, ...args: string[]) => execFileSync(program, args, { encoding: "utf8" });
  expect(run("unzip", "-l", dest)).toMatch(new RegExp(`^ *${size} .*huge.sql$`, "m"));
  expect(run("sh", "-c", 'unzip -p "$0" huge.sql | head -c 3', dest)).toBe("\0\0\0");
  expect(run("unzip", "-p", dest, "later.txt")).toBe("Rye");
});
