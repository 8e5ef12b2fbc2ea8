/** A new environment on the maker's main hosting platform, which waits for the push that it was made for. */
export interface InstallReady {
  veltraneSiteId: string;
  veltraneInstallName: string;
  environment: string;
  /** What else the push needs. */
  [member: string]: unknown;
}
