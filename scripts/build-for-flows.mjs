import { ensureBuilt } from "./prepare.mjs";

/** Flows run in the studio as it is built. */
export default () => ensureBuilt({ forTests: true });
