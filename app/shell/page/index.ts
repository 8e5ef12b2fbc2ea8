import { PAGE_START_ID, type PageStart } from "../protocol.ts";
import { drawLayer } from "./drawn/drawLayer.tsx";
import { keepPage } from "./keepPage.ts";
import { PageConnection } from "./PageConnection.ts";
import { createPageShell, followPage } from "./pageShell.ts";

// Every page loads this first, so that later scripts find `window.desktopShell`.
const start = JSON.parse(document.getElementById(PAGE_START_ID)?.textContent ?? "") as PageStart;
const connection = new PageConnection(start);
Object.assign(window, { desktopShell: createPageShell(start, connection) });
keepPage();
followPage(connection);
drawLayer(connection);
