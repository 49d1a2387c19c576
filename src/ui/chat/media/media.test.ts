/*
 * Checks the way from an address or tag in a reply to something that can be shown: the kind of
 * media, the place it loads from, what is refused, a service's player, the cutting of a message
 * into segments, and the preview of a table. Nearly all of it compares plain input with an exact
 * result, so a changed rule shows up as a named row. Only GrowingMessage keeps something between
 * calls: the rows take a fresh one each, and one test reuses a single one to compare the two.
 */
import { describe, expect, it } from "vitest";
import { isQuick } from "../../../../tests/is-quick.ts";
import { parseCsvPreview } from "./csv-preview.ts";
import { mediaBridgeUrl, outsideAddressOf, playableAddress } from "./media-address.ts";
import { detectMediaType, type MediaType } from "./media-type.ts";
import { GrowingMessage } from "./message-segments.ts";
import { servicePlayer } from "./services.ts";

// The ending decides first, after trimming and without query or fragment, so "Song.MP3?x=1#t" is
// audio. Text files count only when local, hence nothing for the csv on the web. In a path with a
// drive letter "#" belongs to the name; cut there, "Invoice #12.pdf" would lose its ending.
it.each<[string, MediaType | undefined]>([
  ["", undefined],
  ["data:application/pdf;base64,JVBER", "pdf"],
  ["data:text/html,<script>", undefined],
  [" https://a.test/Song.MP3?x=1#t ", "audio"],
  ["https://a.test/data.csv", undefined],
  ["C:\\data\\sales.csv", "file"],
  ["file:///home/me/plan.md", "file"],
  ["C:\\Bills\\Invoice #12.pdf", "pdf"],
  ["https://www.youtube.com/watch?app=m&v=dQw4w9WgXcQ", "youtube"],
  ["https://YOUTU.be/dQw4w9WgXcQ", "youtube"],
  ["https://www.youtube.com/watch?v=short", undefined],
  ["https://vimeo.com/76979871", "vimeo"],
  ["https://www.tiktok.com/@a.b/video/123", "tiktok"],
  ["https://www.loom.com/share/0a1b", "loom"],
  ["https://streamable.com/abc1", "streamable"],
  ["https://open.spotify.com/show/4rOo", "spotify"],
  ["https://soundcloud.com/forss/flickermood", "soundcloud"],
  ["https://elevenlabs.io/voice-library/calm", "audio"],
  ["https://image.pollinations.ai/prompt/tea%20house", "image"],
  ["https://picsum.photos/200", "image"],
  ["https://a.test/page", undefined],
])("takes %s for %s", (address, type) => {
  expect(detectMediaType(address)).toBe(type);
});

// Columns are source, kind, title, whether the bridge is forced, and the result. An undefined kind
// falls back to the empty default, which leaves "type=" bare. The voice page goes through the
// bridge as audio even without a kind, while the address ending in ".MP3?x" is already a sound
// file and stays direct. The last two rows differ in the forcing: only the forced one is bridged.
it.each([
  ["", "audio", "", false, ""],
  [" blob:http://a/1 ", "image", "", true, "blob:http://a/1"],
  ["C:\\a b.png", "image", "", false, "/api/bridge/media?path=C%3A%5Ca%20b.png&type=image"],
  ["FILE:///x.csv", undefined, "", false, "/api/bridge/media?path=FILE%3A%2F%2F%2Fx.csv&type="],
  ["https://elevenlabs.io/voice-library/a", undefined, "A", false, "/api/bridge/media?url=https%3A%2F%2Felevenlabs.io%2Fvoice-library%2Fa&type=audio&title=A"],
  ["https://elevenlabs.io/voices/a.MP3?x", "audio", "", false, "https://elevenlabs.io/voices/a.MP3?x"],
  ["https://a.test/x.md", "file", "x", true, "/api/bridge/media?url=https%3A%2F%2Fa.test%2Fx.md&type=file&title=x"],
  ["https://a.test/x.png", "image", "", false, "https://a.test/x.png"],
])("loads %j as %s from the right place", (source, kind, title, isForced, address) => {
  expect(mediaBridgeUrl(source, kind, title, isForced)).toBe(address);
});

it("plays nothing that could run, and knows what leaves this machine", () => {
  // Browsers drop line breaks inside an address, so "java\nscript:" would run like the one before
  // it. A data address has to fit its player, "//a.test" would take on the page's scheme, and
  // "/socket" is a path on the page's own server that isn't the bridge's.
  const refused: [MediaType, string][] = [
    ["video", "javascript:alert(1)"], ["pdf", "java\nscript:alert(1)"], ["image", "data:text/html,<script>"],
    ["pdf", "data:text/html,x"], ["image", "//a.test/x.png"], ["image", "/socket"],
  ];
  // The source is passed as the message, so a failure names the entry of the list.
  for (const [type, source] of refused) expect(playableAddress(type, source), source).toBeNull();
  // Plain HTTP is enough to send even audio through the bridge.
  expect(playableAddress("audio", "http://a.test/a.mp3")).toContain("?url=http%3A%2F%2Fa.test%2Fa.mp3");
  // For a bridge address the host inside "url" counts, also with a leading space and no scheme. A
  // local path and a blob have no outside host.
  expect(["/api/bridge/media?url=https%3A%2F%2Fa.test%2F%3Fsecret", "/api/bridge/media?url=%20a.test/?secret", "https://a.test/x", "/api/bridge/media?path=x", "blob:http://a/1"].map((address) => outsideAddressOf(address)?.host))
    .toEqual(["a.test", "a.test", "a.test", undefined, undefined]);
});

it("builds a service's player from nothing but the id", () => {
  // Only the id may survive: the foreign host, the quote with its attribute and "autoplay=0" must
  // all be gone from the result.
  const address = "https://evil.test/?youtube.com/embed/dQw4w9WgXcQ\"onload=x&autoplay=0";
  expect(servicePlayer("youtube", address)?.address).toBe("https://www.youtube-nocookie.com/embed/dQw4w9WgXcQ?autoplay=1");
  expect(servicePlayer("spotify", "https://open.spotify.com/intl-de/track/4rOo?si=1")?.address).toBe("https://open.spotify.com/embed/track/4rOo");
  expect(servicePlayer("vimeo", "https://a.test")).toBeNull();
  // 1h2m3s is 3600 + 120 + 3 = 3723 seconds. "9x" is no time, so the start is left out.
  const starts = ["?t=192", "?si=x&t=1h2m3s", "?start=9x"].map((end) => servicePlayer("youtube", `https://youtu.be/dQw4w9WgXcQ${end}`)?.address.split("?")[1]);
  expect(starts).toEqual(["autoplay=1&start=192", "autoplay=1&start=3723", "autoplay=1"]);
});

describe("the body of a message", () => {
  const markdown = (text: string) => ({ kind: "markdown", text });
  const media = (mediaType: MediaType, src: string, title?: string) => ({ kind: "media", mediaType, src, ...(title && { title }) });
  // A quoted source beats a plain one, so b.mp3 wins over a.mp3, and "src='no'" inside the title's
  // quotes is no attribute. In "path=clips/a/" the last slash closes the tag. A tag without a
  // source vanishes with its inner text, but "<audio>" without attributes isn't taken for a tag
  // and stays.
  it.each<[string, string, object[]]>([
    ["nothing", "", []],
    ["speech", 'I <vyra_speak mode="x">say</vyra_speak> so', [markdown("I say so")]],
    ["tags in closed code", "a\n```\n<audio src='x.mp3'/>\n```\nb<img src=\"y.png\" alt='Y'>c", [
      markdown("a\n```\n<audio src='x.mp3'/>\n```\nb"), media("image", "y.png", "Y"), markdown("c"),
    ]],
    ["tags in a line's code", 'Put `<img src="a.png">` or `<video src="b"/> there', [markdown('Put `<img src="a.png">` or `<video src="b"/> there')]],
    ["code that isn't finished", 'a <img src="a.png">\n```html\n<img src="b.png">\n<p>', [markdown("a "), media("image", "a.png"), markdown('\n```html\n<img src="b.png">\n<p>')]],
    ["a tag after backticks that begin no code", 'a ```\n<audio src="x.mp3"/>', [markdown("a ```\n"), media("audio", "x.mp3")]],
    ["an open fence at the start", '```\n<audio src="x.mp3"/>', [markdown('```\n<audio src="x.mp3"/>')]],
    ["a nested source", "<VIDEO controls><source src='a.webm'></Video> b", [media("video", "a.webm"), markdown(" b")]],
    ["inner text as title", '<vyra_media type="audio/mpeg" title=x src="https://open.spotify.com/track/a1">My song</vyra_media>!', [
      media("spotify", "https://open.spotify.com/track/a1", "My song"), markdown("!"),
    ]],
    ["a quoted source first", "<audio href=a.mp3 title=\"src='no'\" file='b.mp3'/></vyra_media>", [media("audio", "b.mp3", "src='no'")]],
    ["a plain source", "<video path=clips/a/>", [media("video", "clips/a")]],
    ["a document", '<vyra_media type="csv" src="C:\\a.pdf"/>', [media("pdf", "C:\\a.pdf")]],
    ["files as Linux names them", '<img src="/home/ana/a b.png"><img src="/home/ana/Why #1? 100%.png">', [
      media("image", "file:///home/ana/a b.png"), media("image", "file:///home/ana/Why %231%3F 100%25.png"),
    ]],
    ["a frame", '<iframe src="https://youtu.be/dQw4w9WgXcQ"></iframe><iframe src="https://a.test"/>', [
      media("youtube", "https://youtu.be/dQw4w9WgXcQ"), media("video", "https://a.test"),
    ]],
    ["a tag that isn't finished", 'a <video src="b', [markdown("a ")]],
    ["words that only look like one", "an <img tag, `<img src=x` and <img src=x\nb", [markdown("an <img tag, `<img src=x` and <img src=x\nb")]],
    ["a tag without attributes", "<audio>a</audio>", [markdown("<audio>a</audio>")]],
    ["a tag without a source", "a<audio controls>text</audio>b", [markdown("ab")]],
  ])("reads %s", (_, text, segments) => {
    expect(new GrowingMessage().read(text)).toEqual(segments);
  });

  it("is the same whether it came at once or letter by letter", () => {
    // The closing audio tag comes only after further closed code. The stretch with its opening tag
    // is settled by then, so an end must not be sought beyond the fence.
    const text = 'a <img src="a.png">b```\n<img src="b.png">\n```c<audio src="c.mp3">d\n```\ne\n```<video src="f.mp4"></video></audio>``` g';
    const growing = new GrowingMessage();
    for (let length = 1; length <= text.length; length++) {
      expect(growing.read(text.slice(0, length))).toEqual(new GrowingMessage().read(text.slice(0, length)));
    }
    // A text without tags is answered before the settled part is looked at, so nothing of the
    // earlier message appears.
    expect(growing.read("Another")).toEqual([markdown("Another")]);
  });
});

it("is quick with a text that is made to be slow", () => {
  // In the first, an attribute name may begin only where a word begins, or each of the 100,000
  // letters would start a scan to the end. In the second, the search for a speech tag's end stops
  // at the next "<".
  const texts = [`<img ${"a".repeat(100_000)}>`, "<vyra_speak ".repeat(30_000)];
  for (const text of texts) expect(isQuick(() => new GrowingMessage().read(text))).toBe(true);
});

it("reads the first rows of a table", () => {
  expect(parseCsvPreview('a\tb\r\n\r\n "1\t2" \t3 ')).toEqual([["a", "b"], ["1\t2", "3"]]);
  expect(parseCsvPreview('a\tb,c\n"x, y",z')).toEqual([["a\tb", "c"], ["x, y", "z"]]);
  // The comma in "5,50" is part of the number; the semicolon separates.
  expect(parseCsvPreview("Name;Amount\nAna;5,50")).toEqual([["Name", "Amount"], ["Ana", "5,50"]]);
  expect(parseCsvPreview("Day;Amount (EUR, net)")).toEqual([["Day", "Amount (EUR, net)"]]);
  expect(parseCsvPreview('29.12.;-5,50;"Rent, Graz"')).toEqual([["29.12.", "-5,50", "Rent, Graz"]]);
  // A preview ends after 30 rows, however long the table is.
  expect(parseCsvPreview("a,b\n".repeat(100))).toHaveLength(30);
  // A line break inside a quoted cell doesn't end the row. A lone quote, as in "Pipe 5", joins the
  // rest of its own line into one cell but leaves the next line alone.
  expect(parseCsvPreview('Name,Address,Tel\nAna,"Mill Lane 3\nYork, ""North""",1\nPipe 5",x,2\nTube 3",y,3')).toEqual([
    ["Name", "Address", "Tel"], ["Ana", "Mill Lane 3\nYork, North", "1"], ["Pipe 5,x,2"], ["Tube 3,y,3"],
  ]);
});
