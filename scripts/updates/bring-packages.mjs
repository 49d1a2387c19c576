// A downloaded version brings no packages of its own.
import { ensurePackages } from "../prepare.mjs";

await ensurePackages();
