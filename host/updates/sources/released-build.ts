/*
 * Reads what the maker's site publishes and turns it into a version that can be prepared. The
 * signature is checked once, right after the manifest is read, and both findObstacle and prepare
 * go by that result. Preparing has a fixed order: the package is loaded beside the folder, its
 * digest compared with the signed one, and only then is it unpacked, compared with the announced
 * version and given its packages. Failures are thrown as sentences for the owner.
 */
import { createHash, createPublicKey, verify } from "node:crypto";
import { createWriteStream, existsSync, mkdirSync, readdirSync, readFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { dirname, join, relative } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import yauzl from "yauzl";
import { manifestPath, releaseManifestSchema, signedText, type ReleaseManifest } from "#common/fleet/release-manifest.ts";
import type { Preparation } from "./preparation.ts";
import type { VersionSource } from "./version-source.ts";

const manifestPatienceMs = 15_000;
const largestPackage = 1_000_000_000;

export interface ReleaseSite {
  /** Without a slash at its end. */
  address: string;
  /** The publisher's, as base64. What it hasn't signed never runs. */
  publicKey: string;
}

/** The studio's folder holds a build of the maker's, and gets the next one from his site. */
export function releasesOf(site: ReleaseSite, ownVersion: string, preparation: Preparation): VersionSource {
  return async () => {
    // A manifest that names no version counts as the installed one, so isNewer comes out false.
    const { version = ownVersion, releaseDate = "", notes = "", studio } = await readManifest(site);
    // An unsigned build is still described to the owner; it is findObstacle that reports it and
    // prepare that refuses it.
    const isSound = studio !== undefined && isSigned(site, version, studio);
    return {
      version, name: `version ${version}`, publishedAt: releaseDate, notes, isNewer: version !== ownVersion,
      findObstacle: async () => (isSound ? "" : "The maker's site has no signed build of it for this computer."),
      async prepare(folder) {
        if (!isSound) throw new Error("Only what the maker has signed can run.");
        const file = `${folder}.zip`;
        // The signature covers this digest, not the package itself, so the comparison is what ties
        // the loaded bytes to it. It has to come before unpacking.
        if ((await download(new URL(studio.url, site.address), file)) !== studio.sha256) {
          await rm(file, { force: true });
          throw new Error("What came from the maker's site isn't what he has published. It was deleted.");
        }
        await unpack(file, folder);
        const packed = JSON.parse(readFileSync(join(folder, "package.json"), "utf8")) as { version?: string };
        if (packed.version !== version || !existsSync(join(folder, "dist/host/main.js"))) throw new Error("The maker's package isn't the studio that it says it is.");
        // Listed before the packages are brought, so node_modules isn't among the single files.
        // What lies under dist is left out because that folder is handed over as a whole.
        const files = filesIn(folder).filter((path) => !path.startsWith("dist/"));
        return { folders: [...(await preparation.run(folder, "scripts/updates/bring-packages.mjs")), "dist"], files, removed: [] };
      },
    };
  };
}

async function readManifest({ address }: ReleaseSite): Promise<ReleaseManifest> {
  const options = { headers: { "cache-control": "no-cache" }, signal: AbortSignal.timeout(manifestPatienceMs) };
  // The changing query and the header keep caches from answering with an older manifest. A failed
  // or timed-out request becomes null and ends in the same error as an unreadable answer.
  const answer = await fetch(`${address}${manifestPath}?at=${Date.now()}`, options).catch(() => null);
  const { data: manifest } = releaseManifestSchema.safeParse(answer?.ok ? await answer.json().catch(() => null) : null);
  if (!manifest) throw new Error("The maker's site doesn't answer at the moment.");
  return manifest;
}

function isSigned({ publicKey }: ReleaseSite, version: string, { sha256, signature }: NonNullable<ReleaseManifest["studio"]>): boolean {
  const key = createPublicKey({ key: Buffer.from(publicKey, "base64"), format: "der", type: "spki" });
  // The algorithm is null because the key's type decides it, as with Ed25519. Version and digest
  // both go into the signed text, so a signature made for one version doesn't fit another.
  return verify(null, Buffer.from(signedText(version, sha256)), key, Buffer.from(signature, "base64"));
}

/** Gives the digest of what has come. */
async function download(address: URL, file: string): Promise<string> {
  const answer = await fetch(address).catch(() => null);
  if (!answer?.ok || !answer.body) throw new Error(`The new version can't be loaded from ${address.host} at the moment.`);
  const digest = createHash("sha256");
  let bytes = 0;
  await pipeline(Readable.fromWeb(answer.body as ReadableStream<Uint8Array>), async function* (pieces) {
    for await (const piece of pieces as AsyncIterable<Uint8Array>) {
      bytes += piece.length;
      // Counted as the bytes arrive, whatever length the server announces. Throwing here makes the
      // whole pipeline fail and stops the writing.
      if (bytes > largestPackage) throw new Error("The new version is larger than the studio can be.");
      digest.update(piece);
      yield piece;
    }
  }, createWriteStream(file));
  return digest.digest("hex");
}

/** The library refuses names that lead out of the folder. */
async function unpack(file: string, folder: string): Promise<void> {
  const zip = await yauzl.openPromise(file);
  for await (const entry of zip.eachEntry()) {
    const path = join(folder, entry.fileName);
    // Names with a slash at the end are folders. They are skipped, since the next line makes the
    // folders that each file needs; empty ones don't appear.
    if (entry.fileName.endsWith("/")) continue;
    mkdirSync(dirname(path), { recursive: true });
    await pipeline(await zip.openReadStreamPromise(entry), createWriteStream(path));
  }
}

function filesIn(folder: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll("\\", "/"));
}
