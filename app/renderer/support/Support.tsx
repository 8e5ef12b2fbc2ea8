import { PageTitleBar } from "../_page/PageTitleBar.tsx";
import { CommunityForumsDescription } from "./CommunityForumsDescription.tsx";
import { OutageBanner } from "./OutageBanner.tsx";
import { RecentForumPosts } from "./RecentForumPosts.tsx";
import { SearchForum } from "./SearchForum.tsx";
import styles from "./Support.module.css";
import { SupportConnectSection } from "./SupportConnectSection.tsx";
import { SupportHelpDocsSection } from "./SupportHelpDocsSection.tsx";

/** Leads to the documentation, the forum and the support of the hosting platforms. */
export function Support() {
  return (
    <main className={styles.page}>
      <section className={styles.page} aria-label="Support Resources">
        <OutageBanner />
        <PageTitleBar title="Get help" hasLine />
        <div className={styles.content}>
          <SupportHelpDocsSection />
          <section className={styles.section}>
            <CommunityForumsDescription />
            <div className={styles.column}>
              <SearchForum />
              <RecentForumPosts />
            </div>
          </section>
          <SupportConnectSection />
        </div>
      </section>
    </main>
  );
}
