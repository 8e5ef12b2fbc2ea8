import "../../../renderer/styles/base.css";
import "../../page/index.ts";
