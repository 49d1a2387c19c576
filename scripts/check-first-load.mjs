// Before the first screen stands, the studio loads these packages and no others. A new one loads with the screen or the step
// that needs it: by `laterScreen`, `laterPart`, `lazyPart` or `await import(…)`. Add it here only if nothing can be shown without it.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { root } from "./prepare.mjs";

const allowedPackages = ["idb", "ipaddr.js", "lucide-react", "radix-ui", "react", "react-dom", "zod"];
const mostKilobytes = 260;

const { scripts, packages } = JSON.parse(readFileSync(join(root, "dist/first-load.json"), "utf8"));
const bytes = scripts.reduce((sum, script) => sum + gzipSync(readFileSync(join(root, "dist/page", script))).length, 0);
const kilobytes = Math.ceil(bytes / 1024);
const added = Object.keys(packages).filter((name) => !allowedPackages.includes(name));

console.log(`Opening the studio loads ${kilobytes} KB of script, compressed; ${mostKilobytes} KB are allowed.`);
for (const name of added) {
  console.error(`It also loads "${name}", which scripts/check-first-load.mjs doesn't allow. These imports lead to it:`);
  console.error(packages[name].map((file) => `  ${file}`).join("\n"));
}
if (added.length > 0 || kilobytes > mostKilobytes) process.exit(1);
