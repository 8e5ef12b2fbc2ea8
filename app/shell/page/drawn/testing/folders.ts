import type { FolderListing } from "../../../protocol.ts";

type Entry = FolderListing["entries"][number];

const day = 86_400_000;
const places = [
  { label: "Home", path: "/home/ada" },
  { label: "Desktop", path: "/home/ada/Desktop" },
  { label: "Downloads", path: "/home/ada/Downloads" },
  { label: "Computer", path: "/" },
];

// Folder → names. Names that end in a slash are folders.
const tree: Record<string, string[]> = {
  "/": ["home/", "secret/"],
  "/home": ["ada/"],
  "/home/ada": ["Desktop/", "Documents/", "Downloads/", "Orvel Sites/", "notes.txt"],
  "/home/ada/Desktop": [],
  "/home/ada/Documents": ["Invoices/", "contract.pdf"],
  "/home/ada/Documents/Invoices": [],
  "/home/ada/Downloads": [
    "Old exports/",
    "bakery-export.zip",
    "bakery-photos.tar.gz",
    "harbour-dental.zip",
    "lantern-books.tgz",
    "menu.pdf",
    "readme.txt",
    "a-very-long-name-that-somebody-gave-to-an-archive-of-the-whole-site-before-the-spring-menu-came.zip",
    ".hidden.zip",
  ],
  "/home/ada/Downloads/Old exports": ["2019.zip"],
  "/home/ada/Orvel Sites": Array.from({ length: 5000 }, (_, index) => `site-${String(index + 1).padStart(4, "0")}.zip`),
};

export async function listFolder(asked: string, withHidden = false): Promise<FolderListing> {
  await new Promise((resolve) => setTimeout(resolve, 5));
  const path = asked === "" || asked === "~" ? "/home/ada" : asked.replace(/^~/, "/home/ada").replace(/(.)\/$/, "$1");
  const names = tree[path];
  if (path === "/secret") throw new Error("You don’t have permission to open “secret”.");
  if (!names) throw new Error(`The folder “${path}” doesn’t exist.`);
  const shown = names.filter((name) => withHidden || !name.startsWith("."));
  const entries = shown.map((name, index): Entry => {
    const isFolder = name.endsWith("/");
    const plain = isFolder ? name.slice(0, -1) : name;
    return {
      name: plain,
      path: path === "/" ? `/${plain}` : `${path}/${plain}`,
      isFolder,
      sizeBytes: isFolder ? 4096 : 740_000 * (index + 1) ** 3,
      modifiedMs: Date.now() - index ** 3 * 3 * day,
    };
  });
  const parent = path === "/" ? null : path.slice(0, path.lastIndexOf("/")) || "/";
  return { path, parent, places, entries };
}

export function createFolder(parent: string, name: string): string {
  if (tree[parent]?.includes(`${name}/`)) throw new Error(`“${name}” already exists.`);
  tree[parent] = [`${name}/`, ...(tree[parent] ?? [])];
  tree[`${parent}/${name}`] = [];
  return `${parent}/${name}`;
}
