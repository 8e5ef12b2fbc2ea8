const { AddonStatus, Site } = require("@gettarnwell/orvel");
const { addIpcAsyncListener, getServiceContainer, gql, HooksMain, SiteData } = require("@gettarnwell/orvel/main");

/** Stores the notes, and offers them to the window, to scripts and in the application's menu. */
class Notebook {
  constructor(context) {
    this.context = context;
    const { environment, hooks } = context;
    addIpcAsyncListener("notebook:read", () => this.notes);
    addIpcAsyncListener("notebook:add", (text) => this.add(text));
    getServiceContainer().services.graphql.registerGraphQLService(
      "notebook",
      gql`
        extend type Query {
          notes: [String!]!
        }
      `,
      { Query: { notes: () => this.notes } },
    );
    hooks.addFilter("appMenu", (menu) => [...menu, { label: `Notebook for Orvel ${environment.version}` }]);
    HooksMain.addAction("siteAdded", (site) => this.add(`${new Site(site).name} is new.`));
  }

  get notes() {
    return this.context.storage.get([]);
  }

  add(text) {
    const { events, fileSystemToolkit, notifier, storage, environment } = this.context;
    storage.set([...this.notes, text]);
    fileSystemToolkit.write(`${environment.userDataPath}/notebook.txt`, this.notes.join("\n"));
    notifier.notify({ title: "Notebook", message: text });
    events.send("notebook:changed", this.notes);
    return { status: AddonStatus.INSTALLED, sites: Object.keys(SiteData.getSites()).length };
  }
}

module.exports = Notebook;
