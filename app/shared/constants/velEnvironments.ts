/** Environments of a site on the main hosting platform. */
export const VelEnvironmentEnum = {
  Production: "production",
  Staging: "staging",
  Development: "development",
} as const;
