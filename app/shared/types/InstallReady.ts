/** A new environment on our main hosting platform. It was created for a push, which can now start. */
export interface InstallReady {
  veltraneSiteId: string;
  veltraneInstallName: string;
  environment: string;
  /** Other data that the push needs. */
  [member: string]: unknown;
}
