// For the maker: packs this version for the download site. `node scripts/pack-release.mjs FOLDER [NOTES]` writes what lies there under "/download/".
//
// VITE_DOWNLOAD_SITE_URL is that site's address, and DARAVOR_RELEASE_KEY the file with his private key, which he makes once:
// `openssl genpkey -algorithm ed25519 -out release-key.pem`. Studios built with it take only what it has signed.
import { createHash, createPrivateKey, createPublicKey, sign } from "node:crypto";
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { build, ensurePackages, root } from "./prepare.mjs";
import { signedText } from "./updates/signed-text.mjs";

const { VITE_DOWNLOAD_SITE_URL: site, DARAVOR_RELEASE_KEY: keyFile } = process.env;
const [folder, notes = ""] = process.argv.slice(2);
if (!folder || !site || !keyFile) {
  console.error("Give a folder for the package, and set VITE_DOWNLOAD_SITE_URL and DARAVOR_RELEASE_KEY.");
  process.exit(1);
}
const key = createPrivateKey(readFileSync(keyFile));
process.env.VITE_RELEASE_KEY = createPublicKey(key).export({ format: "der", type: "spki" }).toString("base64");

await ensurePackages();
await build();
const { zipSync } = await import("fflate");
const packed = zipSync(Object.fromEntries([
  ...filesIn("dist/page"), ...filesIn("dist/host"), ...filesIn("scripts/updates"),
  "scripts/start.mjs", "scripts/prepare.mjs", "package.json", "package-lock.json", "README.md",
].map((file) => [file, readFileSync(file)])));

const { version } = JSON.parse(readFileSync("package.json", "utf8"));
const sha256 = createHash("sha256").update(packed).digest("hex");
const name = `studio-${version}.zip`;
const manifest = {
  version, releaseDate: new Date().toISOString(), notes,
  studio: { url: `/download/${name}`, sha256, signature: sign(null, Buffer.from(signedText(version, sha256)), key).toString("base64") },
};
const target = resolve(root, folder);
mkdirSync(target, { recursive: true });
writeFileSync(join(target, name), packed);
writeFileSync(join(target, "manifest.json"), JSON.stringify(manifest, null, 2));
console.log(`${name} and manifest.json stand in ${target}.`);

function filesIn(place) {
  return readdirSync(place, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name).replaceAll("\\", "/"));
}
