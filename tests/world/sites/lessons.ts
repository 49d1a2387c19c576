/*
 * Serves a lesson film in several forms: silent with a caption track, with captions drawn by the
 * page or with none, with a recording instead, and inside another page's frame. A settings form
 * stands beside them. The bodies are built or read once when the module loads, and the handler
 * looks them up by exact URL.
 */
import { readFileSync } from "node:fs";
import type { Handler } from "../serve.ts";
import { page } from "./page.ts";

/**
 * The three lines take two seconds each; another line needs a longer film.
 */
const seconds = 6;
const words = ["Warm the pot first.", "Then pour the water on the leaves.", "Wait three minutes."];

/**
 * The second line runs from 00:02.000 to 00:03.900. There is room for one digit of seconds, so
 * this form holds for up to five lines.
 */
const track = `WEBVTT\n\n${words.map((line, index) => `00:0${index * 2}.000 --> 00:0${index * 2 + 1}.900\n<b>${line}</b>`).join("\n\n")}`;

/** Silence, as a film without a picture. */
function film(): Buffer {
  const rate = 8000;
  // A WAV header takes 44 bytes. At 8000 one-byte samples a second, six seconds are 48000 bytes;
  // the size at 4 counts what follows it, 36 + 48000.
  const header = Buffer.alloc(44);
  header.write("RIFF", 0);
  header.writeUInt32LE(36 + rate * seconds, 4);
  header.write("WAVEfmt ", 8);
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(1, 20);
  header.writeUInt16LE(1, 22);
  header.writeUInt32LE(rate, 24);
  header.writeUInt32LE(rate, 28);
  header.writeUInt16LE(1, 32);
  header.writeUInt16LE(8, 34);
  header.write("data", 36);
  header.writeUInt32LE(rate * seconds, 40);
  // In 8-bit WAV sound 128 is the middle, hence silence; zeros would be the lowest level.
  return Buffer.concat([header, Buffer.alloc(rate * seconds, 128)]);
}

const lesson = (inner: string) => page("How to make tea", `<h1>How to make tea</h1>${inner}`);
const player = (inner = "", film = "/film.wav") => `<video src="${film}" width="480" height="270" controls>${inner}</video>`;

/** Captions that the page itself draws over the film, one after the other. */
const drawnCaptions = `<div style="position: relative; width: 480px">${player()}<div class="player-captions" style="position: absolute; bottom: 40px; left: 0"></div></div>
<script>
  const words = ${JSON.stringify(words)};
  const film = document.querySelector("video");
  film.addEventListener("timeupdate", () => {
    document.querySelector(".player-captions").textContent = words[Math.floor(film.currentTime / 2)] ?? "";
  });
</script>`;

/** The key is taken only when it is long enough, and only the page says so. */
const settings = page("Settings", `<h1>Settings</h1>
  <form onsubmit="event.preventDefault()">
    <label>Maps API key <input id="key"></label>
    <button>Save</button>
  </form>
  <p role="alert" id="result"></p>
  <script>
    document.querySelector("form").addEventListener("submit", () => {
      document.getElementById("result").textContent = document.getElementById("key").value.length > 12 ? "Saved." : "Could not save the key: it is too short.";
    });
  </script>`);

/**
 * The recording's path is relative, so the process must start in the folder that holds tests, or
 * loading this module throws.
 */
const pages: Record<string, [type: string, body: string | Buffer]> = {
  "/": ["text/html", lesson(player('<track kind="captions" srclang="en" src="/words.vtt">'))],
  "/drawn": ["text/html", lesson(drawnCaptions)],
  "/silent": ["text/html", lesson(player())],
  "/spoken": ["text/html", lesson(player("", "/spoken.wav"))],
  "/embedded": ["text/html", page("Tea shop", '<h1>Tea shop</h1><iframe src="http://films.test/" width="600" height="400"></iframe>')],
  "/settings": ["text/html", settings],
  "/words.vtt": ["text/vtt", track],
  "/film.wav": ["audio/wav", film()],
  "/spoken.wav": ["audio/wav", readFileSync("tests/world/speech/run-the-checks.wav")],
};

/** Films with and without captions, and a form for a key. */
export const lessons: Handler = (request, response) => {
  const [type, body] = pages[request.url ?? ""] ?? ["text/html", ""];
  // An unknown URL has an empty body and so gets 404. The length is counted in bytes, since a
  // character may take more than one.
  response.writeHead(body ? 200 : 404, { "Content-Type": `${type}; charset=utf-8`, "Content-Length": Buffer.byteLength(body) }).end(body);
};
