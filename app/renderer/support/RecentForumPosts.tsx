/*
 * Lists the forum's top posts beneath a heading with a link to the forums. `readPosts` fetches the
 * feed through the main process and has `toForumPosts` turn it into posts, `useAnswer` holds the
 * outcome, and each post is drawn by `ForumPost`. The heading doesn't depend on the answer, so it
 * is there while the posts load and when they can't be read.
 */
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { Avatar } from "../_components/icons/Avatar.tsx";
import { Text } from "../_components/text/Text.tsx";
import { TextBase } from "../_components/text/TextBase.tsx";
import { Title } from "../_components/text/Title.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { useAnswer } from "../_hooks/useAnswer.ts";
import { type ForumPost as Post, placeholderPost, toForumPosts } from "./forumPosts.ts";
import { formatTimeAgo } from "../_helpers/formatTimeAgo.ts";
import styles from "./RecentForumPosts.module.css";
import supportStyles from "./Support.module.css";
import { supportLinks } from "./supportLinks.ts";

/**
 * Defined outside the component, so `useAnswer` gets the same function on each render. An
 * exception from the conversion ends up as a rejection, just like a failed read.
 */
const readPosts = async () => toForumPosts(await ipcAsync("supportPage:readFeed", "topTopics"));

/** What was written most about during the last month. */
export function RecentForumPosts() {
  const { value, error } = useAnswer("posts", readPosts);
  // An error puts a single placeholder in the list, even if there is a value. Until an answer is
  // there, the list is empty.
  const posts = error ? [placeholderPost] : (value ?? []);

  return (
    <>
      <div className={supportStyles["line--titled"]}>
        <Title tag="h3" size="medium">
          Top posts
        </Title>
        <TextButtonExternal href={supportLinks.forums} onClick={() => analyticsV2.trackEvent("v2_support_open_forums")}>
          Open on forums
        </TextButtonExternal>
      </div>
      {posts.map((post) => (
        <ForumPost key={post.id} {...post} />
      ))}
    </>
  );
}

/**
 * Draws one post from plain values. The title serves both as the link's text and as the
 * `postTitle` sent to analytics, so opening a post reports its title.
 */
function ForumPost({ title, url, updatedAt, excerpt, username, avatarUrl }: Post) {
  // If this comes back empty, the "Last updated" part is left out and the name stands alone. An
  // empty user name likewise gives empty initials, since `charAt(0)` returns an empty string then.
  const timeAgo = formatTimeAgo(updatedAt);
  return (
    <article className={styles.post}>
      <Avatar initials={username.charAt(0).toUpperCase()} url={avatarUrl} />
      <TextBase tag="p" size="small" dimmed>
        <strong className={styles.name}>{username}</strong>
        {timeAgo && ` - Last updated ${timeAgo}`}
      </TextBase>
      <p>
        <TextButtonExternal
          inline
          href={url}
          onClick={() => analyticsV2.trackEvent("v2_support_open_forumpost", { postTitle: title })}
        >
          {title}
        </TextButtonExternal>
      </p>
      <div className={styles.excerpt}>
        <Text dimmed>{excerpt}</Text>
      </div>
    </article>
  );
}
