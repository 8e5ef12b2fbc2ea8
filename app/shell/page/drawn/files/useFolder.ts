import { useCallback, useRef, useState } from "react";
import type { FolderListing } from "../../../protocol.ts";
import type { LayerConnection } from "../../LayerConnection.ts";
import type { Entry, Selection } from "./FileList.tsx";
import { joinPath, splitPath } from "./fileNames.ts";

interface State {
  /** The folder that was last requested, even if it can't be read. */
  path: string;
  listing: FolderListing | null;
  places: FolderListing["places"];
  selection: Selection;
  problem: string;
  isLoading: boolean;
}

/** A folder, and the name of the entry in it to start from. */
interface Found {
  listing: FolderListing;
  name: string;
}

export type Folder = ReturnType<typeof useFolder>;

/** The folder that a file dialog shows. The old one stays while the next is loading; the latest request counts. */
export function useFolder(connection: LayerConnection) {
  const [state, setState] = useState<State>({
    path: "",
    listing: null,
    places: [],
    selection: selectAt([], ""),
    problem: "",
    isLoading: true,
  });
  const latest = useRef(0);

  const show = useCallback(async (path: string, isChosen: boolean, find: () => Promise<Found>) => {
    const turn = ++latest.current;
    setState((last) => ({ ...last, isLoading: true }));
    try {
      const { listing, name } = await find();
      if (turn !== latest.current) return "";
      const { places, entries } = listing;
      const selection = selectAt(entries, name, isChosen);
      setState({ path: listing.path, listing, places, selection, problem: "", isLoading: false });
      return name;
    } catch (error) {
      if (turn !== latest.current) return "";
      const problem = error instanceof Error ? error.message : String(error);
      setState((last) => ({ ...last, path, listing: null, selection: selectAt([], ""), problem, isLoading: false }));
      return "";
    }
  }, []);

  /** Returns the name of the proposed file, which may not exist yet. */
  const start = useCallback(
    (defaultPath: string) =>
      show("", true, async () => {
        const { folder, name } = splitPath(defaultPath);
        const found =
          folder || defaultPath === "~" ? await locate(connection, defaultPath, true).catch(() => null) : null;
        return found ?? { listing: await connection.call("listFolder", ""), name };
      }),
    [show, connection],
  );

  const open = (path: string, cameFrom = "") =>
    void show(path, false, async () => ({ listing: await connection.call("listFolder", path), name: cameFrom }));

  return {
    ...state,
    entries: state.listing?.entries ?? [],
    start,
    open,
    openTyped: (typed: string) => {
      const path = joinPath(state.path, typed.trim());
      void show(path, true, () => locate(connection, path, false));
    },
    goUp: () => {
      const parent = state.listing ? state.listing.parent : splitPath(state.path).folder;
      if (parent) open(parent, splitPath(state.path).name);
    },
    select: (selection: Selection) => setState((last) => ({ ...last, selection })),
  };
}

/** Lists the folder at this path, or the folder of the file at this path. */
async function locate(connection: LayerConnection, path: string, mayBeNew: boolean): Promise<Found> {
  try {
    return { listing: await connection.call("listFolder", path), name: "" };
  } catch (error) {
    const { folder, name } = splitPath(path);
    const listing = await connection.call("listFolder", folder).catch(() => null);
    const isFile = listing?.entries.some((entry) => entry.name === name && !entry.isFolder);
    if (listing && (isFile || mayBeNew)) return { listing, name };
    throw error;
  }
}

/** Puts the keyboard focus on the named entry, or else on the first one. */
export function selectAt(entries: readonly Entry[], name: string, isChosen = false): Selection {
  const index = entries.findIndex((entry) => entry.name === name);
  const current = Math.max(0, index);
  return { paths: new Set(isChosen && entries[index] ? [entries[index].path] : []), current, anchor: current };
}
