import { expect, test } from "vitest";
import {
  keepAutoPrependFile,
  listenAtIPv6,
  sendMailsToPort,
  setAutoPrependFile,
  stripRemovedOptions,
} from "./configPatches.ts";

const line = `auto_prepend_file="/opt/$& Orvel/bootstrap.php"`;

test.each([
  ["an empty setting", "[PHP]\nauto_prepend_file =\nmemory_limit = 1M\n", `[PHP]\n${line}\nmemory_limit = 1M\n`],
  ["an empty setting of Windows", '[PHP]\r\n auto_prepend_file = "" ; none\r\nx=1', `[PHP]\r\n${line}\r\nx=1`],
  ["no setting", "; PHP\r\n[PHP]\r\nx=1\r\n[Date]", `; PHP\r\n[PHP]\n${line}\r\nx=1\r\n[Date]`],
  ["a setting in a comment", "[PHP]\n;auto_prepend_file =\n", `[PHP]\n${line}\n;auto_prepend_file =\n`],
  ["no section", "x=1", `${line}\nx=1`],
  ["a file of the site's own", "[PHP]\nauto_prepend_file = /site/first.php\n", null],
])("PHP runs the application's file first where there is %s", (_case, phpIni, expected) => {
  expect(setAutoPrependFile(phpIni, "/opt/$& Orvel/bootstrap.php")).toBe(expected);
});

test("no file in a site takes the place of that one", () => {
  const setting = `php_admin_value[auto_prepend_file] = "/opt/$& Orvel/bootstrap.php"`;
  expect(keepAutoPrependFile("[global]\r\nx=1\r\n[www]\r\ny=1", "/opt/$& Orvel/bootstrap.php")).toBe(
    `[global]\r\nx=1\r\n[www]\n${setting}\r\ny=1`,
  );
});

test("mails go to the mail catcher's port, and the program that they went to stays on record", () => {
  const phpIni = "[mail]\r\n\r\n sendmail_path = 'mailpit' sendmail\r\nsmtp_port=25\r\n;smtp_port = 26";
  const expected = "[mail]\r\n\r\n;  sendmail_path = 'mailpit' sendmail\r\nsmtp_port= 10002\r\n;smtp_port = 26";
  expect(sendMailsToPort(phpIni, 10_002)).toBe(expected);
});

test.each([
  ["8.0.35", "[mysqld]\r\n default_authentication_plugin = mysql_native_password\r\nport=1"],
  ["8.4.0", "[mysqld]\r\nport=1"],
])("MySQL %s gets only options that it knows", (version, expected) => {
  const myCnf = "[mysqld]\r\n default_authentication_plugin = mysql_native_password\r\nport=1";
  expect(stripRemovedOptions(myCnf, version)).toBe(expected);
});

test.each([
  [
    "\tlisten 127.0.0.1:10004 default_server;\n",
    "\tlisten 127.0.0.1:10004 default_server; listen [::1]:10004 default_server;\n",
  ],
  ["server { listen 10004; }", "server { listen 10004; listen [::1]:10004; }"],
  ["listen 10004;\nlisten [::]:10004;", null],
  // With an address twice, nginx does not start.
  ["listen localhost:10004;", null],
  ["listen 100041;", null],
  [
    "Listen 127.0.0.1:10004\n<VirtualHost 127.0.0.1:10004>",
    "Listen 127.0.0.1:10004\nListen [::1]:10004\n<VirtualHost 127.0.0.1:10004 [::1]:10004>",
  ],
  // Apache then listens everywhere, and could not start with another line.
  ["Listen 10004\n<VirtualHost *:10004>", null],
])("a web server with %j also answers at ::1", (configuration, expected) => {
  expect(listenAtIPv6(configuration, 10_004)).toBe(expected ?? configuration);
});
