/** Kinds of cached account profiles. */
export const ProfileTypes = { TEAMS: "teams", USER: "user", HUB: "hub" } as const;
export type ProfileType = (typeof ProfileTypes)[keyof typeof ProfileTypes];
