/*
 * Starts the studio, undoing a broken-off version change first, since packages and build are
 * checked against the files this restores.
 */
import { ensureBuilt, ensurePackages, root } from "./prepare.mjs";
import { takeBackUnfinished } from "./updates/change-version.mjs";
import { runStudio } from "./updates/run-studio.mjs";

try {
  takeBackUnfinished(root);
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
await ensurePackages();
await ensureBuilt();
process.exit(await runStudio(root, process.argv.slice(2)));
