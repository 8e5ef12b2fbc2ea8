import type { Server } from "node:net";
import { parseArgs } from "node:util";
import { createMailPages } from "./createMailPages.ts";
import { createMailReceiver } from "./createMailReceiver.ts";
import { MailStore } from "./MailStore.ts";

const { values } = parseArgs({
  options: { "smtp-port": { type: "string" }, "web-port": { type: "string" }, folder: { type: "string" } },
});
const store = await MailStore.open(values.folder!);
listen(
  createMailReceiver((mail, envelope) => store.add(mail, envelope)),
  values["smtp-port"],
);
listen(createMailPages(store), values["web-port"]);

function listen(server: Server, port: string | undefined): void {
  server.on("error", ({ message }) => {
    // People read the last line.
    process.stderr.write(`${message}\n`);
    process.exit(1);
  });
  server.listen(Number(port), "127.0.0.1");
}
