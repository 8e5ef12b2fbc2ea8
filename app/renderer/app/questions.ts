/** What the main process and the first screen may show or ask. Reached through `ask`. */
export { receiveTarnwellLink } from "../_accounts/receiveTarnwellLink.ts";
export { confirm } from "../_modals/confirm.tsx";
export { confirmDeleteSites } from "../_modals/confirmDeleteSites.tsx";
export { toastHelper } from "../_modals/toastHelper.tsx";
export { askForBackupPassword, closePasswordModal } from "../_backups/askForBackupPassword.tsx";
export { tellInstallReady } from "../connect/tellInstallReady.ts";
export { askForMissingConsent } from "../consent/askForConsent.tsx";
