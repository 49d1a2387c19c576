// @vitest-environment happy-dom
import { gzipSync, strToU8, zipSync } from "fflate";
import { afterEach, expect, it } from "vitest";
import { setShellBridge, type ShellBridge } from "../shell/shell-bridge.ts";
import { partsOf } from "./file-parts.ts";

afterEach(() => setShellBridge(null));

/**
 * Only the leading bytes mark it as a PNG; that matters for "cup", which has no ending to go by.
 */
const picture = Uint8Array.from([0x89, 0x50, 0x4e, 0x47, ...Array.from({ length: 90 }, () => 7)]);
/**
 * The 94 bytes become 128 characters, which the mail below breaks after the 76th.
 */
const inText = btoa(String.fromCharCode(...picture));
const letter = `<w:document xmlns:w="w"><w:body><w:p><w:r><w:t>Our offer</w:t></w:r></w:p></w:body></w:document>`;

it("finds every text and picture that a file holds, however deep it is packed", async () => {
  // An empty text leaves the scan with nothing but its picture to be found.
  setShellBridge({ extractPdfText: async () => ({ text: "" }) } as unknown as ShellBridge);
  const docx = zipSync({ "word/document.xml": strToU8(letter), "word/header1.xml": strToU8(letter.replace("Our offer", "Bob owes 900")), "word/media/image1.png": picture });
  // The scan is written with `true`, one byte per character: as UTF-8, \xFF would become two bytes
  // and the JPEG's start would be lost.
  const files = {
    "offer.docx": docx,
    "mail.html": strToU8(`Dear Bob <img src="data:image/png;base64,${inText}">`),
    "letter.eml": strToU8(`Content-Transfer-Encoding: base64\r\n\r\n${inText.replace(/.{76}/g, "$&\r\n")}`),
    "scan.pdf": strToU8(`%PDF-1.4\nstream\n\xFF\xD8\xFF scanned endstream`, true),
    "song.mp3": Uint8Array.from([1, 0, 2]),
    "inner.zip": zipSync({ "cup": picture }),
  };
  const found = await partsOf({ name: "week.tgz", bytes: gzipSync(tar(files)) });
  // Order counts here. An entry with neither text nor picture, like the song, shows undefined.
  expect(found.map(({ name, text, picture: shown }) => [name.replace("week.tgz/", ""), text?.slice(0, 50) ?? shown?.type])).toEqual([
    ["offer.docx", "Our offer\n[Beside that, or hidden]\nBob owes 900"], ["offer.docx/word/media/image1.png", "image/png"],
    ["mail.html", expect.stringContaining("Dear Bob")], ["mail.html/file 1 in its text", "image/png"],
    ["letter.eml", expect.stringContaining("base64")], ["letter.eml/file 1 in its text", "image/png"],
    ["scan.pdf, picture 1", "image/jpeg"], ["song.mp3", undefined], ["inner.zip/cup", "image/png"],
  ]);
});

it("says of what can't be opened that nobody can read it", async () => {
  // A ZIP's signature with nonsense behind it must neither throw nor drop the file: its name alone
  // remains.
  expect(await partsOf({ name: "broken.zip", bytes: strToU8("PK\x03\x04\0broken", true) })).toEqual([{ name: "broken.zip" }]);
});

function tar(files: Record<string, Uint8Array>): Uint8Array {
  return Uint8Array.from(Object.entries(files).flatMap(([name, content]) => {
    const head = new Uint8Array(512);
    head.set(strToU8(name));
    // The size is in octal, padded to eleven digits: 94 bytes give 00000000136.
    head.set(strToU8(content.length.toString(8).padStart(11, "0")), 124);
    head.set(strToU8("0"), 156);
    head.set(strToU8("ustar"), 257);
    // Content is filled up to whole blocks of 512: 3 bytes get 509 zeros, and the outer remainder
    // keeps a full block from getting another 512.
    return [...head, ...content, ...new Uint8Array((512 - (content.length % 512)) % 512)];
  }));
}
