/** Who has just opened an account and still has to sign in: the login screen begins with their address. */
export const newcomer = { email: '' };
