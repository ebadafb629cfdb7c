/** What this build is; the production build swaps the file for `build.production.ts`. */
export const environment = { production: false };
