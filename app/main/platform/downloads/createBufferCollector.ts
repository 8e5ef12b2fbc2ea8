import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";

let collectGarbage: ((options: { type: "minor" }) => void) | undefined;

/**
 * Returns a `data` listener that keeps memory use low during a long transfer. The chunks are stored outside the
 * engine's own heap, so it would let about 100 MB of them pile up before it collects the unused ones.
 */
export function createBufferCollector(everyBytes: number): (chunk: Uint8Array) => void {
  if (!collectGarbage) {
    setFlagsFromString("--expose-gc");
    collectGarbage = runInNewContext("gc") as typeof collectGarbage;
  }
  let bytes = 0;
  return (chunk) => {
    bytes += chunk.length;
    if (bytes < everyBytes) return;
    bytes = 0;
    collectGarbage?.({ type: "minor" });
  };
}
