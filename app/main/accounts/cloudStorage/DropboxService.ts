import { CloudStorageService } from "./CloudStorageService.ts";

export class DropboxService extends CloudStorageService {
  readonly slug = "dropbox";
}
