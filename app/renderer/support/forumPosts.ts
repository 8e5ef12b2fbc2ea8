import { endpoints } from "../../shared/constants/endpoints.ts";
import { readText } from "../../shared/helpers/readText.ts";

/** The forum's answer. It may also lack what is listed here. */
interface TopTopics {
  users: { id: number; username?: unknown; avatar_template?: string }[];
  topic_list: {
    topics: {
      id: number;
      title?: unknown;
      slug: string;
      last_posted_at?: string | null;
      excerpt?: string;
      /** The first one has created the topic. */
      posters: { user_id: number }[];
    }[];
  };
}

export interface ForumPost {
  id: number;
  title: string;
  url: string;
  /** When somebody last wrote something, as a date in ISO format. */
  updatedAt: string | undefined;
  excerpt: string;
  username: string;
  avatarUrl?: string | undefined;
}

const SHOWN_POSTS = 3;
const AVATAR_SIZE = 45;

/** Shown if the forum doesn't answer. */
export const placeholderPost: ForumPost = {
  id: 0,
  title: "Click here to head to the forums",
  url: `${endpoints.community}/`,
  updatedAt: new Date().toISOString(),
  excerpt: "We had trouble grabbing the most recent posts. Check them out at the link above!",
  username: "orvel-community",
};

/** Throws if the answer is not what it should be. */
export function toForumPosts(answer: unknown): ForumPost[] {
  const { users, topic_list: list } = answer as TopTopics;
  return list.topics.slice(0, SHOWN_POSTS).map(({ id, title, slug, last_posted_at: updatedAt, excerpt, posters }) => {
    const creatorId = posters[0]!.user_id;
    const { username, avatar_template: avatar } = users.find((user) => user.id === creatorId) ?? {};
    return {
      id,
      title: readText(title) ?? placeholderPost.title,
      url: `${endpoints.community}/t/${slug}/${id}`,
      updatedAt: updatedAt ?? undefined,
      excerpt: decodeCharacters(excerpt ?? ""),
      username: readText(username) ?? placeholderPost.username,
      avatarUrl: avatar && endpoints.community + avatar.replace("{size}", String(AVATAR_SIZE)),
    };
  });
}

/** Replaces references such as `&amp;`. Tags stay as they are written. */
function decodeCharacters(text: string): string {
  const page = new DOMParser().parseFromString(text.replaceAll("<", "&lt;"), "text/html");
  return page.body.textContent;
}
