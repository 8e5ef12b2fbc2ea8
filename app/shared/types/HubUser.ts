/** An account of Orvel Hub. */
export interface HubUser {
  id: string;
  firstname: string;
  lastname: string;
  name: string;
  email: string;
  photo_url: string | null;
  initials: string;
}
