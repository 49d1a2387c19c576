/*
 * Sums up a zip package from its list of entries, without unpacking anything. The names are
 * collected first, because the kind of package found among them decides how freely endings are
 * counted and whether names of code files are told.
 */
import { posix } from "node:path";
import yauzl from "yauzl";
import { FileParts } from "../programs/file-parts.ts";

/** By a file that only packages of this kind have. */
const kinds: readonly [kind: string, sign: RegExp][] = [
  ["Android app", /^AndroidManifest\.xml$/],
  ["iPhone app", /^Payload\/[^/]+\.app\/Info\.plist$/],
  ["Office document", /^\[Content_Types\]\.xml$/],
  ["editor extension", /^extension\.vsixmanifest$/],
  ["browser extension", /^manifest\.json$/],
  ["Java program", /^META-INF\/MANIFEST\.MF$/],
  ["Python package", /\.dist-info\/METADATA$/],
  [".NET package", /^[^/]+\.nuspec$/],
];
const library = /\.(?:so|dll|dylib|dex|jar|wasm)$/i;
const mostLibraries = 40;
const mostEndings = 30;

/** Of what kinds the files in a package are. Their names may be somebody's: only those of code are told. */
export async function describePackage(path: string): Promise<string> {
  // Only yauzl's own failure is reworded, as the `catch` sits inside the callback. A missing file
  // therefore keeps its own message, "There is no file".
  const zip = await FileParts.read(path, () => yauzl.openPromise(path).catch((error: unknown) => {
    throw new Error("This is no zip package, or it is damaged.", { cause: error });
  }));
  const files: { name: string; size: number }[] = [];
  // Names that end in a slash are folders and don't count.
  for await (const { fileName, uncompressedSize } of zip.eachEntry()) {
    if (!fileName.endsWith("/")) files.push({ name: fileName, size: uncompressedSize });
  }
  // The order of `kinds` decides when several signs are present: with both `AndroidManifest.xml`
  // and `META-INF/MANIFEST.MF`, it is an Android app.
  const kind = kinds.find(([, sign]) => files.some(({ name }) => sign.test(name)))?.[0];
  const endings = new Map<string, number>();
  // In somebody's own files, a name may follow the dot: "Letter to Dr.Smith".
  const fileEnding = kind ? /^\.[a-z\d]{1,12}$/ : /^\.[a-z\d]{1,4}$/;
  for (const { name } of files) {
    // No ending, or one that doesn't fit, counts as "others": ".smith" has six characters after
    // the dot's removal or five letters, too many where four are allowed.
    const [ending = "others"] = fileEnding.exec(posix.extname(name).toLowerCase()) ?? [];
    endings.set(ending, (endings.get(ending) ?? 0) + 1);
  }
  // The sort is stable, so equally frequent endings stay in the order of the archive.
  const mostFrequent = [...endings].toSorted((one, other) => other[1] - one[1]).slice(0, mostEndings);
  const libraries = kind ? files.filter(({ name }) => library.test(name)).map(({ name }) => name) : [];
  const size = files.reduce((sum, file) => sum + file.size, 0);
  return [
    `Zip package${kind ? ` (${kind})` : ""} with ${files.length} files, ${(size / 1e6).toFixed(1)} MB unpacked`,
    `Kinds of files: ${mostFrequent.map(([ending, count]) => `${ending} ${count}`).join(", ")}`,
    libraries.length > 0 && `Code: ${libraries.slice(0, mostLibraries).join(", ")}`,
  ].filter(Boolean).join("\n");
}
