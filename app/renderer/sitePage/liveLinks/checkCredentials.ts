/** What visitors of a Live Link enter must survive being read aloud and typed again. */
export const isValidUsername = (username: string) => /^[A-Za-z\d]{5,20}$/.test(username);

export const isValidPassword = (password: string) => /^[A-Za-z\d@#$%!&*]{5,20}$/.test(password);
