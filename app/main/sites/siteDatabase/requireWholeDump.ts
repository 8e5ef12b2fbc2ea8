import type { FileHandle } from "node:fs/promises";

/** Programs that end each dump with a line of their own, and begin it with one by which they can be recognised. */
const programs = [
  { beginning: /^-- (MySQL|MariaDB) dump /m, end: /^-- Dump completed/ },
  { beginning: /^-- Adminer .* dump$/m, end: /^-- \d{4}-\d\d-\d\d / },
  // Without its last line, the server takes back the rows again.
  { beginning: /^-- phpMyAdmin SQL Dump$[^]*^START TRANSACTION;/m, end: /^COMMIT;/ },
];

const edgeLength = 4096;

/**
 * Throws when a file holds nothing, or only the first part of a dump. The server would take both without a complaint, and
 * what is missing would be noticed much later.
 */
export async function requireWholeDump(file: FileHandle, name: string): Promise<void> {
  const { size } = await file.stat();
  const beginning = await readText(file, 0);
  if (!beginning.trim() && size <= edgeLength) throw new Error(`The SQL file "${name}" is empty.`);
  if (/^(\xFF\xFE|\xFE\xFF)/.test(beginning)) {
    throw new Error(`The SQL file "${name}" is in UTF-16, which databases don't read. Save it as UTF-8.`);
  }
  const program = programs.find((each) => each.beginning.test(beginning.replaceAll("\r", "")));
  if (!program) return;
  const lastLines = (await readText(file, Math.max(0, size - edgeLength))).split("\n");
  if (lastLines.some((line) => program.end.test(line))) return;
  // Somebody may have added statements of their own after the end.
  for await (const line of file.readLines({ encoding: "latin1", start: 0, autoClose: false })) {
    if (program.end.test(line)) return;
  }
  throw new Error(`The SQL file "${name}" is not complete: its end is missing.`);
}

async function readText(file: FileHandle, position: number): Promise<string> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(edgeLength), 0, edgeLength, position);
  return buffer.toString("latin1", 0, bytesRead);
}
