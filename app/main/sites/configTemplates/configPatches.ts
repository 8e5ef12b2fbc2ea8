import { gte } from "semver";

// Sites keep their own copies of the configuration templates for years. What has changed since is mended in the files
// that were made from them. Each function takes the text of a file and gives the new one.

/** Makes PHP run this file before every script. Null when the site runs one of its own there. */
export function setAutoPrependFile(phpIni: string, path: string): string | null {
  const setting = /^[ \t]*auto_prepend_file[ \t]*=(.*)/gm;
  const values = [...phpIni.matchAll(setting)].map(([, value = ""]) => value.replace(/;.*/, "").trim());
  if (values.some((value) => !["", '""', "''"].includes(value))) return null;

  const line = `auto_prepend_file="${path}"`;
  if (values.length > 0) return phpIni.replace(setting, () => line);
  const section = /^[ \t]*\[PHP\].*/m;
  return section.test(phpIni) ? phpIni.replace(section, (header) => `${header}\n${line}`) : `${line}\n${phpIni}`;
}

/** Keeps that file when a site names one of its own in `.user.ini`, as firewalls do. Takes the settings of PHP's pools. */
export function keepAutoPrependFile(fpmConf: string, path: string): string {
  const pool = /^[ \t]*\[(?!global\]).+\].*/gim;
  return fpmConf.replace(pool, (header) => `${header}\nphp_admin_value[auto_prepend_file] = "${path}"`);
}

/** On Windows PHP can't hand mails to a program when it runs under Apache, so they go to the mail catcher's port. */
export function sendMailsToPort(phpIni: string, smtpPort: number | undefined): string {
  const withoutProgram = phpIni.replace(/^[ \t]*sendmail_path[ \t]*=/gm, "; $&");
  return smtpPort ? withoutProgram.replace(/^([ \t]*smtp_port[ \t]*=).*/gm, `$1 ${smtpPort}`) : withoutProgram;
}

/** Servers of later versions refuse to start with an option that they no longer know. */
export function stripRemovedOptions(myCnf: string, serverVersion: string): string {
  if (!gte(serverVersion, "8.4.0")) return myCnf;
  return myCnf.replace(/^[ \t]*default_authentication_plugin\s*=.*(\r?\n)?/gm, "");
}

/**
 * Makes nginx and Apache listen at `::1` too, where browsers look for localhost first and any other user could answer.
 * Apache does so by itself when it is given a port alone, and nginx when it is given the name localhost.
 */
export function listenAtIPv6(configuration: string, port: number): string {
  if (new RegExp(String.raw`\blisten\s+\[[\da-f:]+\]:${port}\b`, "i").test(configuration)) return configuration;
  return configuration
    .replace(new RegExp(String.raw`\blisten[ \t]+(?:[\d.*]+:)?${port}\b([^;\n]*;)`, "g"), `$& listen [::1]:${port}$1`)
    .replace(new RegExp(String.raw`^([ \t]*Listen[ \t]+)127\.0\.0\.1:${port}[ \t]*$`, "gim"), `$&\n$1[::1]:${port}`)
    .replace(new RegExp(String.raw`<VirtualHost\s[^>]*127\.0\.0\.1:${port}\b`, "gi"), `$& [::1]:${port}`);
}
