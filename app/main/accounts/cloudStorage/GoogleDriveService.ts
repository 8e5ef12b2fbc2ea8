import { CloudStorageService } from "./CloudStorageService.ts";

export class GoogleDriveService extends CloudStorageService {
  readonly slug = "googleDrive";
}
