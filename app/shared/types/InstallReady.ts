/** A new environment on Veltrane. It was created for a push, which can now start. */
export interface InstallReady {
  veltraneInstallId: string;
  veltraneInstallName: string;
  /** Old environments belong to no site. */
  veltraneSiteId?: string;
  veltranePrimaryDomain?: string;
  environment?: string;
  localSiteId: string;
  includeSql: boolean;
}
