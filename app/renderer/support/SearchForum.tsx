import { useState } from "react";
import { endpoints } from "../../shared/constants/endpoints.ts";
import { ButtonExternal } from "../_components/buttons/ButtonExternal.tsx";
import { BasicInput } from "../_components/inputs/BasicInput.tsx";
import { Title } from "../_components/text/Title.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import styles from "./Support.module.css";

/** Shows the results in the user's browser. */
export function SearchForum() {
  const [searchQuery, setSearchQuery] = useState(`${endpoints.community}/search`);
  const track = () => analyticsV2.trackEvent("v2_support_forum_search", { searchQuery });

  return (
    <>
      <Title tag="h3" size="medium">
        Search the forums
      </Title>
      <div className={styles.line} role="search" aria-label="Community Forum">
        <BasicInput
          aria-label="Forum Topics"
          placeholder="Type your search keyword here..."
          onChange={({ target }) =>
            setSearchQuery(`${endpoints.community}/search?q=${encodeURI(target.value.toWellFormed())}`)
          }
          onKeyUp={({ key }) => {
            if (key !== "Enter") return;
            track();
            ipcAsync("browserService:launch", searchQuery).catch(reportError);
          }}
        />
        <ButtonExternal href={searchQuery} onClick={track}>
          Search{"\u00a0"}
          <span className={styles.unseen}>the forums. Opens in a browser window.</span>
        </ButtonExternal>
      </div>
    </>
  );
}
