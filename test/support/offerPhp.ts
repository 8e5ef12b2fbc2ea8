import { cp, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import { create } from "tar";
import type { OutsideServices } from "./OutsideServices.ts";

const packagesPath = join(import.meta.dirname, "..", "..", "extraResources", "vuzereror-services");

/** Whether the archive with a version's programs is complete, lacks the server, doesn't exist, or never ends. */
type Delivery = "whole" | "broken" | "missing" | "endless";

/** Adds the PHP that ships to the catalogue under other versions, which include their build numbers. */
export async function offerPhp(
  { address, answers }: OutsideServices,
  versions: Record<string, Delivery>,
): Promise<void> {
  const shipped = (await readdir(packagesPath)).find((name) => name.startsWith("php-"))!;
  const source = join(packagesPath, shipped);
  const programs = join(source, "bin");
  const offer = async (path: string, cwd: string, name: string) => {
    const content = await buffer(create({ cwd }, [name]) as unknown as Readable);
    answers[path] = (_request, response) => response.end(content);
    return { url: address + path, size: content.length };
  };
  answers["/endless.tar"] = (_request, response) => response.flushHeaders();
  const linux = {
    whole: await offer("/linux.tar", join(programs, "linux"), "."),
    broken: await offer("/broken.tar", join(programs, "linux"), "php"),
    missing: { url: `${address}/nothing.tar`, size: 1 },
    endless: { url: `${address}/endless.tar`, size: 1 },
  };

  const folder = await mkdtemp(join(tmpdir(), "orvel-packages-"));
  await cp(source, join(folder, "package"), { recursive: true, filter: (path) => !path.startsWith(programs) });
  const manifestPath = join(folder, "package", "package.json");
  const manifest = JSON.parse(await readFile(manifestPath, "utf8")) as object;
  const php: Record<string, object> = {};
  for (const [version, delivery] of Object.entries(versions)) {
    await writeFile(manifestPath, JSON.stringify({ ...manifest, version }));
    const archive = await offer(`/php-${version}.tar`, folder, "package");
    const binVersion = version.split("+")[0];
    php[version] = { name: "php", label: "PHP", version, binVersion, ...archive, bins: { linux: linux[delivery] } };
  }
  await rm(folder, { recursive: true });
  answers["/orvel-vuzereror-services/site-services-v2.json"] = (_request, response) =>
    response.end(JSON.stringify({ php }));
}
