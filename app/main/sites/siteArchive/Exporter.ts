import { constants, type Dirent, existsSync, lstatSync, readdirSync, readlinkSync } from "node:fs";
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from "node:path";
import picomatch from "picomatch";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { SiteMessage } from "../../../shared/types/SiteMessage.ts";
import { holds, toRealPath } from "../registry/siteFolders.ts";
import { type EntryInfo, ZipWriter } from "./ZipWriter.ts";

interface Options {
  /** Its record goes into the archive. */
  site: Site;
  folder: string;
  /** Where to write the archive. */
  dest: string;
  /** Glob patterns, separated by commas. */
  ignoredPatterns: string;
  /** What is no content of the site even if it lies in its folder, such as the archive itself. */
  foreignPaths: string[];
  showProgress: (message: SiteMessage) => void;
  logger: Logger;
}

const siteRecordName = "orvel-site.json";
const defaultIgnoredPatterns = [siteRecordName, "quillmark-site.json"];
const label = "Compressing files";
const progressIntervalMs = 100;
/** Stands for what is not UTF-8 in a file's name, as old servers have them. Under this name, no file can be found. */
const unreadableCharacter = "\uFFFD";

/** Writes the folder of a site and its record into a zip archive. */
export class Exporter {
  readonly #options: Options;
  readonly #folder: string;
  readonly #isIgnored: (name: string) => boolean;
  readonly #foreignPaths: Set<string>;

  constructor(options: Options) {
    const { folder, ignoredPatterns, foreignPaths } = options;
    this.#options = options;
    this.#folder = folder;
    const patterns = ignoredPatterns.split(",").map((pattern) => pattern.trim());
    this.#isIgnored = picomatch([...defaultIgnoredPatterns, ...patterns.filter(Boolean)], { dot: true });
    // People may reach the same folder on different ways.
    const realFolder = toRealPath(this.#folder);
    this.#foreignPaths = new Set(
      foreignPaths.map((path) => join(this.#folder, relative(realFolder, toRealPath(path)))),
    );
  }

  async run(): Promise<void> {
    const { site, dest, showProgress } = this.#options;
    showProgress({ label, stripes: true });
    const paths = this.getFiles();
    let nextProgressMs = 0;
    await using archive = new ZipWriter(dest, (count) => {
      if (performance.now() < nextProgressMs) return;
      nextProgressMs = performance.now() + progressIntervalMs;
      const remaining = Math.max(0, paths.length - count);
      showProgress({ label, progressText: `${remaining} files remaining`, progress: (count / paths.length) * 100 });
    });
    for (const path of paths) await this.#add(archive, path);
    await archive.settle();
    const record = { name: siteRecordName, mode: constants.S_IFREG | 0o644, modified: new Date() };
    // Archives go to others, who would get into the site's Live Links.
    archive.addText(record, JSON.stringify({ ...site.toJSON(), liveLinkSettings: undefined }));
    await archive.finish();
  }

  /** The files, folders and links that belong into the archive. Links are not followed. */
  getFiles(): string[] {
    const files: string[] = [];
    const folders = [this.#folder];
    for (const folder of folders) {
      for (const entry of this.#readFolder(folder)) {
        const path = join(folder, entry.name);
        if (this.#foreignPaths.has(path)) continue;
        if (entry.isDirectory()) folders.push(path);
        if (this.filterFile(path)) files.push(path);
      }
    }
    return files;
  }

  /** Looks at the name and the path of each file by itself: the files in an ignored folder are not ignored. */
  filterFile(path: string): boolean {
    const pathInArchive = this.getPathInArchive(path);
    if (/^\/(conf|app\/sql)/.test(pathInArchive)) return true;
    const isWanted = !this.#isIgnored(basename(path)) && !this.#isIgnored(pathInArchive);
    return HooksMain.applyFilters("exportSiteFileFilter", isWanted, path, pathInArchive);
  }

  /** With forward slashes, and one at the beginning. */
  getPathInArchive(path: string): string {
    return `/${relative(this.#folder, path).replaceAll(sep, "/")}`;
  }

  async #add(archive: ZipWriter, path: string): Promise<void> {
    const name = this.getPathInArchive(path).slice(1);
    try {
      const stats = lstatSync(path);
      const info = { name, mode: stats.mode, modified: stats.mtime };
      if (stats.isDirectory()) archive.addText({ ...info, name: `${name}/` });
      else if (stats.isSymbolicLink()) this.#addLink(archive, info, path);
      // To read anything else, such as a socket, could take forever.
      else if (stats.isFile()) await archive.addFile(info, path, stats.size);
    } catch (error) {
      // Running sites remove files all the time.
      if (!hasCode(error, "ENOENT")) throw error;
      if (path.includes(unreadableCharacter)) {
        throw new Error(`The name of ${path} is not in UTF-8. Rename the file, or exclude it from the archive.`);
      }
    }
  }

  #addLink(archive: ZipWriter, info: EntryInfo, path: string): void {
    let target: string;
    try {
      target = this.#findLinkTarget(path);
    } catch (error) {
      this.#options.logger.info(`Excluding symlink. ${(error as Error).message}`, { file: path });
      return;
    }
    archive.addText(info, target);
  }

  /** The target is relative, so that it is right wherever the archive is unpacked. */
  #findLinkTarget(path: string): string {
    const folder = dirname(path);
    let target = readlinkSync(path);
    // Sites that come from a container have links to its folder `/app`.
    if (target.startsWith("/app") && !holds(this.#folder, target)) target = join(this.#folder, target);
    if (isAbsolute(target)) {
      if (!holds(this.#folder, target)) throw new Error("Target is not in site path.");
      target = relative(folder, target) || ".";
    }
    if (!existsSync(resolve(folder, target))) throw new Error("Target does not exist.");
    return target.replaceAll(sep, "/");
  }

  #readFolder(folder: string): Dirent[] {
    try {
      return readdirSync(folder, { withFileTypes: true });
    } catch (error) {
      if (folder !== this.#folder && hasCode(error, "ENOENT")) return [];
      throw error;
    }
  }
}
