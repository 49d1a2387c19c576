import type { ServerResponse } from "node:http";
import { readBody, serve } from "../serve.ts";

export type F5Form = "/v1/audio/speech" | "/tts" | "/api/predict";

interface VoiceRequest {
  path: string;
  headers: Record<string, string | string[] | undefined>;
  body: Record<string, unknown>;
}

/** Gemini, ElevenLabs, an F5-TTS server and a paired computer, at one address. They all hum. */
export interface VoiceServices {
  address: string;
  requests: VoiceRequest[];
  /** The only key that the two services in the cloud take. */
  key: string;
  /** The requests that this F5-TTS server understands; one of the later two names a file. */
  f5Forms: F5Form[];
  accountVoices: object[];
  /** The voices that Gemini has made, by their ids. */
  geminiVoices: string[];
  close(): Promise<void>;
}

const second = 24_000;

export async function startVoiceServices(): Promise<VoiceServices> {
  const server = await serve(async (request, response) => {
    response.setHeader("Access-Control-Allow-Origin", "*");
    response.setHeader("Access-Control-Allow-Headers", String(request.headers["access-control-request-headers"] ?? "*"));
    if (request.method === "OPTIONS") return void response.writeHead(204).end();
    const { pathname: path } = new URL(request.url ?? "/", "http://world");
    const text = await readBody(request);
    const type = request.headers["content-type"] ?? "";
    const body: Record<string, unknown> = type.startsWith("multipart/") ? await readForm(text, type) : text ? JSON.parse(text) : {};
    services.requests.push({ path, headers: request.headers, body });
    answer(path, body, request.headers, response);
  });
  const services: VoiceServices = {
    address: `http://127.0.0.1:${server.port}`, requests: [], key: "right key", f5Forms: ["/v1/audio/speech"], accountVoices: [], geminiVoices: [], close: server.close,
  };
  return services;

  function answer(path: string, body: Record<string, unknown>, headers: VoiceRequest["headers"], response: ServerResponse): void {
    const json = (status: number, content: object) => void response.writeHead(status, { "Content-Type": "application/json" }).end(JSON.stringify(content));
    const sound = () => void response.writeHead(200, { "Content-Type": "audio/wav" }).end(hum());
    const isGemini = path.startsWith("/v1beta/");
    if (isGemini && headers["x-goog-api-key"] !== services.key) return json(400, { error: { code: 400, message: "API key not valid." } });
    if (path === "/v1beta/voices") {
      const id = `voice_${services.geminiVoices.length + 1}`;
      services.geminiVoices.push(id);
      return json(200, { id, type: "prompted", model: "gemini-3.8-flash-tts", usage: { total_input_tokens: 30, total_output_tokens: 500 } });
    }
    if (path.endsWith("-tts:generateContent")) {
      const [, voice] = /"voiceConfig":\{"voice":"(\w+)"/.exec(JSON.stringify(body)) ?? [];
      if (voice && !services.geminiVoices.includes(voice)) return json(404, { error: { code: 404, message: "Voice not found." } });
      const inlineData = { mimeType: "audio/L16;codec=pcm;rate=24000", data: hum().subarray(44).toString("base64") };
      return json(200, {
        candidates: [{ content: { role: "model", parts: [{ inlineData }] }, finishReason: "STOP" }],
        usageMetadata: { promptTokenCount: 40, candidatesTokenCount: 1000, totalTokenCount: 1040 },
      });
    }
    const isElevenLabs = path.startsWith("/v1/voices") || path.startsWith("/v1/text-to-speech/");
    if (isElevenLabs && headers["xi-api-key"] !== services.key) return json(401, { detail: { status: "invalid_api_key", message: "Invalid API key" } });
    if (path === "/v1/voices/add") return json(200, { voice_id: `copy of ${String(body["name"])}`, requires_verification: false });
    if (path === "/v1/voices") return json(200, { voices: services.accountVoices });
    if (isElevenLabs || path === "/api/bridge/voice-synthesize" || path === "/file=hum.wav") return sound();
    const form = services.f5Forms.find((known) => known === path);
    if (form === "/v1/audio/speech") return sound();
    return form ? json(200, { data: [{ name: "hum.wav" }, body.speed ?? 1] }) : json(404, { detail: "Not Found" });
  }
}

async function readForm(text: string, type: string): Promise<Record<string, unknown>> {
  const form = await new Response(text, { headers: { "content-type": type } }).formData();
  return Object.fromEntries(await Promise.all([...form].map(async ([name, value]) => [name, typeof value === "string" ? value : await value.text()] as const)));
}

/** Half a second, as a WAV file. */
function hum(): Buffer {
  const file = Buffer.alloc(44 + second);
  file.write("RIFF____WAVEfmt ", "latin1");
  file.writeUInt32LE(file.length - 8, 4);
  [[16, 16], [24, second], [28, second * 2], [40, second]].forEach(([offset = 0, value = 0]) => file.writeUInt32LE(value, offset));
  [[20, 1], [22, 1], [32, 2], [34, 16]].forEach(([offset = 0, value = 0]) => file.writeUInt16LE(value, offset));
  file.write("data", 36, "latin1");
  for (let sample = 0; sample < second / 2; sample++) file.writeInt16LE(Math.round(8000 * Math.sin((2 * Math.PI * 220 * sample) / second)), 44 + sample * 2);
  return file;
}
