import { PAGE_START_ID, type PageStart } from "../protocol.ts";
import { drawLayer } from "./drawn/drawLayer.tsx";
import { hideLinkAddresses } from "./hideLinkAddresses.ts";
import { keepPage } from "./keepPage.ts";
import { PageConnection } from "./PageConnection.ts";
import { createPageShell, followPage } from "./pageShell.ts";

// Every page loads this first, so that later scripts find `window.desktopShell`.
const start = JSON.parse(document.getElementById(PAGE_START_ID)?.textContent ?? "") as PageStart;
const connection = new PageConnection(start);
Object.assign(window, { desktopShell: createPageShell(start, connection) });
keepPage();
hideLinkAddresses();
followPage(connection);
drawLayer(connection);
