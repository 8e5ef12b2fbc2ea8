import { mkdirSync, readFileSync } from "node:fs";
import { dirname } from "node:path";
import { replaceFile } from "../../node/files/replaceFile.ts";
import type { Placement } from "./placement.ts";

/** Remembers the position and size of windows by name, in one file. */
export class PlacementStore {
  readonly #path: string;

  constructor(path: string) {
    this.#path = path;
  }

  read(name: string): Placement | null {
    const placement = this.#readAll()[name];
    return isPlacement(placement) ? placement : null;
  }

  write(name: string, placement: Placement): void {
    const all = this.#readAll();
    if (JSON.stringify(all[name]) === JSON.stringify(placement)) return;
    mkdirSync(dirname(this.#path), { recursive: true });
    replaceFile(this.#path, JSON.stringify({ ...all, [name]: placement }));
  }

  #readAll(): Record<string, unknown> {
    try {
      return { ...(JSON.parse(readFileSync(this.#path, "utf8")) as object) };
    } catch {
      // If the file is missing or damaged, windows open in their default place.
      return {};
    }
  }
}

function isPlacement(value: unknown): value is Placement {
  if (typeof value !== "object" || value === null) return false;
  const { x, y, width, height } = value as Record<string, unknown>;
  return [x, y, width, height].every(Number.isFinite);
}
