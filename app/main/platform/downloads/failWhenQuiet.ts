import { Transform } from "node:stream";

/** Passes everything on, and fails as soon as nothing has come for this long. */
export function failWhenQuiet(quietMs: number): Transform {
  const stream = new Transform({
    transform(chunk, _encoding, callback) {
      timer.refresh();
      callback(null, chunk);
    },
    destroy(error, callback) {
      clearTimeout(timer);
      callback(error);
    },
  });
  const fail = () => stream.destroy(new Error(`The server has sent nothing for ${quietMs / 1000} seconds.`));
  const timer = setTimeout(fail, quietMs);
  return stream;
}
