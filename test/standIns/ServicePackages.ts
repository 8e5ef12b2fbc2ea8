import { cp, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import { create } from "tar";
import { type Routes, sendJson, StandIn } from "./StandIn.ts";

const packagesPath = join(import.meta.dirname, "..", "..", "extraResources", "vuzereror-services");

/** Whether the archive with a version's programs is complete, lacks the server, doesn't exist, or never ends. */
type Delivery = "whole" | "broken" | "missing" | "endless";

/** The servers on which sites run, for download. */
export class ServicePackages extends StandIn {
  /** By version, which includes the build number. */
  php: Record<string, object> = {};
  readonly routes: Routes = {
    "GET staticFiles/orvel-vuzereror-services/site-services-v2.json": () => sendJson({ php: this.php }),
    "GET staticFiles/endless.tar": () => ({ body: new Readable({ read() {} }) }),
  };

  /** Adds the PHP that ships to the catalogue under other versions, which include their build numbers. */
  async offerPhp(versions: Record<string, Delivery>): Promise<void> {
    // Without a folder that begins with `php-`, this is undefined and the `join` below throws.
    const shipped = (await readdir(packagesPath)).find((name) => name.startsWith("php-"))!;
    const source = join(packagesPath, shipped);
    const programs = join(source, "bin");
    // One entry per kind of delivery, shared by all versions. "broken" packs only the entry `php`,
    // "missing" has an address without a route and so gets a 404, and "endless" leads to a stream
    // that never yields anything.
    const linux = {
      whole: await this.#offer("linux.tar", join(programs, "linux"), "."),
      broken: await this.#offer("broken.tar", join(programs, "linux"), "php"),
      missing: { url: this.#locate("nothing.tar"), size: 1 },
      endless: { url: this.#locate("endless.tar"), size: 1 },
    };

    const folder = await mkdtemp(join(this.folder, "package-"));
    await cp(source, join(folder, "package"), { recursive: true, filter: (path) => !path.startsWith(programs) });
    const manifestPath = join(folder, "package", "package.json");
    const manifest = JSON.parse(await readFile(manifestPath, "utf8")) as object;
    for (const [version, delivery] of Object.entries(versions)) {
      // All versions share this one copy, so each archive must be finished before the next
      // manifest is written.
      await writeFile(manifestPath, JSON.stringify({ ...manifest, version }));
      const archive = await this.#offer(`php-${version}.tar`, folder, "package");
      // For example, "8.2.1+4" becomes "8.2.1", and a version without a plus stays whole.
      const binVersion = version.split("+")[0];
      const bins = { linux: linux[delivery] };
      this.php[version] = { name: "php", label: "PHP", version, binVersion, ...archive, bins };
    }
    await rm(folder, { recursive: true });
  }

  async #offer(file: string, cwd: string, name: string): Promise<{ url: string; size: number }> {
    const content = await buffer(create({ cwd }, [name]) as unknown as Readable);
    // Routes are looked up per request, so one that is added after the start works too.
    this.routes[`GET staticFiles/${file}`] = () => ({ body: content });
    return { url: this.#locate(file), size: content.length };
  }

  #locate(file: string): string {
    return `${this.addresses.staticFiles}/${file}`;
  }
}
