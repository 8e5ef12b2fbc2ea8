// Writes the acknowledgements for the About window, from the licences of everything that ships with the application.
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { replacePath } from "./replacePath.mjs";
import { projectPath } from "./servicePackages.mjs";

const lockPath = join(projectPath, "package-lock.json");
const creditsPath = join(projectPath, "extraResources", "Credits.html");

/** The programs that sites run on, with the usual short names of their licences. */
const programs = [
  ["Adminer", "Apache-2.0", "https://www.adminer.org/"],
  ["Apache HTTP Server", "Apache-2.0", "https://httpd.apache.org/"],
  ["Composer", "MIT", "https://getcomposer.org/"],
  ["MariaDB", "GPL-2.0", "https://mariadb.org/"],
  ["nginx", "BSD-2-Clause", "https://nginx.org/"],
  ["OpenSSH", "SSH-OpenSSH", "https://www.openssh.com/"],
  ["PHP", "PHP-3.01", "https://www.php.net/"],
  ["rsync", "GPL-3.0-or-later", "https://rsync.samba.org/"],
  ["WordPress", "GPL-2.0-or-later", "https://wordpress.org/"],
  ["Xdebug", "Xdebug-1.03", "https://xdebug.org/"],
];

export function assembleCredits() {
  const sources = [lockPath, fileURLToPath(import.meta.url)];
  const isUpToDate =
    existsSync(creditsPath) && sources.every((path) => statSync(path).mtimeMs < statSync(creditsPath).mtimeMs);
  if (!isUpToDate) replacePath(creditsPath, (path) => writeFileSync(path, describeAll()));
}

function describeAll() {
  const links = programs.map(([name, licence, address]) => `<li><a href="${address}">${name}</a> (${licence})</li>`);
  const packages = Object.entries(JSON.parse(readFileSync(lockPath, "utf8")).packages)
    .filter(([path, { dev }]) => path && !dev && existsSync(join(projectPath, path)))
    .map(([path, { version, license }]) => describePackage(path, version, license));
  return [
    "<p>Sites run on these programs:</p>",
    `<ul>${links.join("\n")}</ul>`,
    "<p>The application itself is built with these packages:</p>",
    ...packages,
    "",
  ].join("\n");
}

function describePackage(path, version, licence) {
  const folder = join(projectPath, path);
  const textFile = readdirSync(folder).find((name) => /^licen[cs]e/i.test(name));
  const title = escapeHtml(`${path.split("node_modules/").at(-1)} ${version} (${licence})`);
  if (!textFile) return `<p>${title}</p>`;
  const text = escapeHtml(readFileSync(join(folder, textFile), "utf8").trim());
  return `<details><summary>${title}</summary><pre>${text}</pre></details>`;
}

function escapeHtml(text) {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
}
