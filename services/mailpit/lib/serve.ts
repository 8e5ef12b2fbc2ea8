import { parseArgs } from "node:util";
import { createMailPages } from "./createMailPages.ts";
import { createMailReceiver } from "./createMailReceiver.ts";
import { MailStore } from "./MailStore.ts";

const { values } = parseArgs({
  options: { "smtp-port": { type: "string" }, "web-port": { type: "string" }, folder: { type: "string" } },
});
const store = await MailStore.open(values.folder!);
createMailReceiver((mail, envelope) => store.add(mail, envelope)).listen(Number(values["smtp-port"]), "127.0.0.1");
createMailPages(store).listen(Number(values["web-port"]), "127.0.0.1");
