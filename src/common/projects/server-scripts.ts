/** Under these names, package.json starts an app's server. The first one counts. */
export const serverScripts = ["dev", "start", "serve", "preview"];
