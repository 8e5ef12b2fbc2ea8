import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { firstStores } from "../_stores/firstStores.ts";
import styles from "./confirmDeleteSites.module.css";
import { confirmDeletion } from "./confirmDeletion.ts";

/** Asks once whether to delete several sites. The main process tells the user whether it worked. */
export async function confirmDeleteSites(siteIds: readonly string[]): Promise<void> {
  const trashFiles = await confirmDeletion({
    title: "Are you sure you want to delete the following sites?",
    message: (
      <ul className={styles.sites}>
        {siteIds.map((siteId) => (
          <li key={siteId}>{firstStores.$sites.getSiteStoreBySiteId(siteId)?.name}</li>
        ))}
      </ul>
    ),
    buttonText: `Delete ${siteIds.length} sites`,
    buttonTextTrackKey: "SitesDelete",
  });
  sendIPCEvent("deleteSites", { siteIds: [...siteIds], trashFiles });
}
