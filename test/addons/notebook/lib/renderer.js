const path = require("node:path");
const { createNotebookPage } = require("./NotebookPage");
const { version } = require("../package.json");

exports.default = class NotebookWindow {
  constructor(context) {
    const { hooks, storage, UI, UIRouter } = context;
    const { Route, NavLink } = UIRouter;
    const h = UI.createElement;
    const NotebookPage = createNotebookPage(context);
    const picture = path.join(__dirname, "..", "icon.svg");

    hooks.addContent("stylesheets", () =>
      h("link", { rel: "stylesheet", href: path.join(__dirname, "..", "notebook.css") }),
    );
    hooks.addContent("routes[main]", () => h(Route, { path: "/main/notebook", component: NotebookPage }));
    hooks.addContent("routes[site-info]", () =>
      h(Route, { path: "/main/site-info/:siteID/notebook", component: NotebookPage }),
    );
    hooks.addFilter("preferencesMenuItems", (items) => [
      ...items,
      {
        path: "notebook",
        displayName: "Notebook",
        onApply: () => {},
        sections: () =>
          h(
            "section",
            null,
            h("img", { src: picture, alt: `Notebook ${version}` }),
            h("p", null, `${storage.get([]).length} notes`),
            h(NavLink, { to: "/main/notebook" }, "Open the notebook"),
          ),
      },
    ]);
  }
};
