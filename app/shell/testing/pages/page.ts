/*
 * Loads the styles and page code, then exposes `ipcAsync` globally.
 */
import "../../../renderer/_styles/base.css";
import "../../page/index.ts";
import { ipcAsync } from "../../../renderer/_helpers/ipcAsync.ts";

Object.assign(window, { ipcAsync });
