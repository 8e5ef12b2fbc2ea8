import { Readable } from "node:stream";
import { expect, test } from "vitest";
import { type ByteFrame, ByteFrames, readBytes } from "./ByteFrames.ts";
import { readLines } from "./NdjsonBuffer.ts";

async function collect(chunks: Buffer[]): Promise<string[]> {
  const lines: string[] = [];
  for await (const line of readLines(Readable.from(chunks))) lines.push(line);
  return lines;
}

test("lines come out whole and in order, however their bytes arrive", async () => {
  const bytes = Buffer.from('{"a":"ä€😀"}\r\n\n{"b":1}\nrest');
  const lines = ['{"a":"ä€😀"}\r', "", '{"b":1}'];
  expect(await collect([bytes])).toEqual(lines);
  expect(await collect([...bytes].map((byte) => Buffer.from([byte])))).toEqual(lines);
});

/** Sends the bytes as a program writes them, piece by piece. */
function sendInPieces(bytes: Buffer, pieceLength: number): ByteFrame[] {
  const frames = new ByteFrames("stdout");
  const pieces = Array.from({ length: Math.ceil(bytes.length / pieceLength) }, (_, index) =>
    bytes.subarray(index * pieceLength, (index + 1) * pieceLength),
  );
  const lines = [...pieces.map((piece) => frames.encode(piece)), frames.end()].join("");
  return lines
    .split("\n")
    .filter(Boolean)
    .map((line) => JSON.parse(line) as ByteFrame);
}

test.each([1, 2, 3, 5, 100])("text in pieces of %i bytes stays text, and other bytes stay what they are", (length) => {
  const text = "aä€😀b\n";
  const frames = sendInPieces(Buffer.from(text), length);
  expect(frames.map(({ data }) => data).join("")).toBe(text);

  const allBytes = Buffer.from([...Buffer.from("ä"), ...Array(256).keys(), 0xf0, 0x9f]);
  expect(Buffer.concat(sendInPieces(allBytes, length).map(readBytes))).toEqual(allBytes);
});
