/** Environments of a site on Veltrane. */
export const VelEnvironmentEnum = {
  Production: "production",
  Staging: "staging",
  Development: "development",
} as const;
