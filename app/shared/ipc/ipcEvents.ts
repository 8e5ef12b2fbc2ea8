/** The channel names of services that windows and add-ons use, grouped by the service or feature that owns them. */
export const ipcEvents = {
  CAPI: {
    GET_USER_INFO: "capi:getUserInfo",
    GET_ACCOUNTS: "capi:getAccounts",
    GET_ACCOUNT_LIST: "capi:getAccountList",
    GET_SITES_LIST: "capi:getSitesList",
    GET_INSTALL: "capi:getInstall",
    CREATE_SITE: "capi:createSite",
    DELETE_SITE: "capi:deleteSite",
    CREATE_INSTALL: "capi:createInstall",
    POLL_INSTALL: "capi:pollInstall",
    INSTALL_READY: "capi:installReady",
    PURGE_CACHE: "capi:purgeCache",
    CREATE_SSH_KEY: "capi:createSshKey",
    LIST_SSH_KEYS: "capi:listSshKeys",
    REMOVE_SSH_KEY: "capi:removeVelSSHKey",
    GENERATE_SSH_KEY: "capi:generateSshKey",
    GET_SSH_KEY_FINGERPRINT: "capi:getSSHKeyFingerprint",
    GET_SSH_PUBLIC_KEY: "capi:getSSHPublicKey",
  },
  SITES: {
    CLONE: "sites:clone",
  },
  RSYNC: {
    MIN_VERSION_CHECK: "rsyncMinimumVersionCheck",
  },
  ORVEL_HUB_API: {
    GET_ME: "orvelHubAPI:getMe",
    LOGOUT: "orvelHubAPI:logout",
    // Add-ons use this spelling.
    GET_USER_SUCCESS: "orvelHubAPI:getUserSucces",
    GET_USER_FAILED: "orvelHubAPI:getUserFailed",
  },
  ORVEL_HUB_OAUTH: {
    AUTHENTICATE: "orvelHubOauth:authenticate",
    UNAUTHENTICATE: "orvelHubOauth:unauthenticate",
    REFRESH_ACCESS_TOKENS: "orvelHubOauth:refreshAccessTokens",
    SUCCESS: "orvelHubOauth:success",
  },
  VEL_OAUTH: {
    AUTHENTICATE: "velOauth:authenticate",
    UNAUTHENTICATE: "velOauth:unauthenticate",
    SUCCESS: "velOauth:success",
  },
  WORKSPACE_CACHE_SERVICE: {
    FLUSH_HUB_CREDENTIALS: "workspaceCacheService:flushHubCredentials",
    GET_PROFILES: "workspaceCacheService:getProfiles",
    SAVE_PROFILES: "workspaceCacheService:saveProfiles",
  },
  CONNECT_MANIFEST: {
    TARNWELL_CREATE: "manifestService:create",
    VEL_CREATE: "connectManifestVelService:create",
  },
  SUPPORT_SERVICE: {
    DOWNLOAD_LOGS: "supportService:downloadLogs",
  },
  LIVE_LINKS: {
    REFRESH_UI_STATE: "liveLinks:refreshUIState",
  },
  LIVE_LINKS_PRO: {
    START: "liveLinks:start",
    STOP: "liveLinks:stop",
    GET_PROCESSES: "liveLinks:getProcesses",
    REGENERATE_URL: "liveLinks:regenerateURL",
    UPDATE_AUTH: "liveLinks:updateAuth",
    CREATE_TUNNEL_REQUEST: "liveLinks:createTunnelRequest",
  },
  TARNWELL_PULL_SERVICE: {
    PULL: "pullService:pull",
    PULL_TO_SITE: "pullService:pull-to-site",
    /** Followed by a full stop and the site's id. */
    PULL_CANCEL: "pullService.cancel",
  },
  TARNWELL_PUSH_SERVICE: {
    PUSH: "pushService:push",
    PUSH_TO_SITE: "pushService:push-to-site",
  },
  VEL_PUSH_SERVICE: {
    PUSH: "velPushService:push",
  },
  VEL_PULL_SERVICE: {
    PULL: "velPullService:pull",
  },
  CONNECT_HISTORY: {
    GET_EVENTS: "connectHistoryService:getEvents",
    SAVE_EVENT: "connectHistoryService:saveEvent",
    DELETE_EVENTS_FOR_SITE: "connectHistoryService:deleteEventsForSite",
    NEW_EVENT_ADDED: "connectHistoryService:newEventAdded",
  },
  PROCESS: {
    UPDATE_USER_INFO: "updateProcessUserInfo",
  },
  SITE_SHELL_ENTRY: {
    LAUNCH: "siteShellEntry:launch",
    GET_TERMINALS: "siteShellEntry:getTerminals",
  },
  SITE_OPEN_VSCODE: {
    LAUNCH: "vsCode:launch",
    IS_INSTALLED: "vsCode:isInstalled",
  },
  BROWSER_SERVICES: {
    LAUNCH_BROWSER: "browserService:launch",
    GET_BROWSERS: "browserService:getBrowsers",
  },
  SYSTEM_TRAY: {
    SYNC: "systemTray:sync",
  },
  DOWNLOADER_SERVICE: {
    GET_QUEUE: "downloaderService:getQueue",
  },
  ERROR_REPORTING: {
    REINITIALIZE: "reinitSentry",
    UPDATE_USER: "updateSentryUser",
  },
  TARN_API: {
    FLUSH_CREDENTIALS: "tarnwellAPI:flushCredentials",
    AUTH: "tarnwellAPI:getAuthStatus",
    LIST_SITES: "tarnwellAPI:listSites",
    REMOTE_SITE: "tarnwellAPI:getRemoteSite",
    ME: "tarnwellAPI:me",
    WP_VERSIONS: "tarnwellAPI:listWPVersions",
  },
  BLUEPRINTS: {
    REFRESH_UI_STATE: "blueprints:refreshUIState",
  },
  DROPBOX: {
    AUTHENTICATE: "dropbox:authenticate",
    DISCONNECT_ACCOUNT: "dropbox:disconnectAccount",
    DISCONNECT_ALL: "dropbox:disconnectAll",
    GET_ACCOUNTS: "dropbox:getAccounts",
    ACCOUNT_ADDED: "dropbox:accountAdded",
    ACCOUNT_REMOVED: "dropbox:accountRemoved",
  },
  BACKUP: {
    CREATE_BACKUP: "backup:createBackup",
    LIST_BACKUPS: "backup:listBackups",
    RESTORE_BACKUP: "backup:restoreBackup",
    DELETE_BACKUP: "backup:deleteBackup",
    EDIT_BACKUP_DESCRIPTION: "backup:editBackupDescription",
    DOWNLOAD_ZIP: "backup:downloadZip",
    GET_SNAPSHOTS: "backup:getSnapshots",
    DELETE_SNAPSHOT: "backup:deleteSnapshot",
    EDIT_SNAPSHOT_DESCRIPTION: "backup:editSnapshotDescription",
    DOWNLOAD_ZIP_FOR_SNAPSHOT: "backup:downloadZipForSnapshot",
    OPEN_FILE_AT_PATH: "backup:openFileAtPath",
    GET_ACCOUNTS: "backup:getAccounts",
    REKEY_RESTIC_REPOS: "backup:rekeyResticRepos",
    HAS_CUSTOM_PASSWORD: "backup:hasCustomPassword",
    REQUEST_PASSWORD: "backup:requestPassword",
    CLOSE_PASSWORD_MODAL: "backup:closePasswordModal",
  },
  GOOGLE_DRIVE: {
    AUTHENTICATE: "googleDrive:authenticate",
    DISCONNECT_ACCOUNT: "googleDrive:disconnectAccount",
    DISCONNECT_ALL: "googleDrive:disconnectAll",
    GET_ACCOUNTS: "googleDrive:getAccounts",
    ACCOUNT_ADDED: "googleDrive:accountAdded",
    ACCOUNT_REMOVED: "googleDrive:accountRemoved",
  },
} as const;

export const routerIpcEvents = {
  RESTART: "routerService:restart",
  STOP: "routerService:stop",
  DOES_SITE_NEED_HOSTS_UPDATE: "routerService:doesSiteNeedHostsUpdate",
} as const;
