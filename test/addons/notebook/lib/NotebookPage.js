const React = require("react");
const { Link } = require("react-router-dom");
const { confirm, gql, ipcAsync, orvelGraphQLClient } = require("@gettarnwell/orvel/renderer");

const h = React.createElement;

/** Returns a page that shows all notes and adds new ones. */
exports.createNotebookPage = ({ desktopShell, fileSystem, environment, store }) =>
  function NotebookPage() {
    const [notes, setNotes] = React.useState([]);
    const [exported, setExported] = React.useState("");
    React.useEffect(() => {
      orvelGraphQLClient.query({ query: gql("{ notes }") }).then(({ data }) => setNotes(data.notes));
      return desktopShell.on("notebook:changed", (_event, changed) => setNotes(changed));
    }, []);

    const add = async (event) => {
      event.preventDefault();
      const text = new FormData(event.target).get("note");
      await confirm({ title: "Keep this note?", message: text, buttonText: "Keep it" });
      await ipcAsync("notebook:add", text);
      setExported(fileSystem.readFileSync(`${environment.userDataPath}/notebook.txt`, "utf8"));
    };
    return h(
      "main",
      { className: "notebook" },
      h("h1", null, "Notebook"),
      h("ul", null, ...notes.map((note) => h("li", { key: note }, note))),
      h("form", { onSubmit: add }, h("input", { name: "note", "aria-label": "Note" }), h("button", null, "Add")),
      exported && h("p", null, `Exported: ${exported}`),
      h("p", null, store.$offline.offline ? "Offline" : "Online"),
      h(Link, { to: "/main" }, "All sites"),
    );
  };
