import { expect, it } from "vitest";
import type { ProviderId } from "./app-settings.ts";
import { providerAddress } from "./provider-address.ts";

it.each<[ProviderId, string, string]>([
  ["openai", "", "https://api.openai.com/v1"],
  ["openai", "api.openai.com", "https://api.openai.com/v1"],
  ["openai", "https://api.openai.com/v1/chat/completions", "https://api.openai.com/v1"],
  ["openai", "https://proxy.test/", "https://proxy.test"],
  ["groq", "https://api.groq.com", "https://api.groq.com/openai/v1"],
  ["deepseek", "https://api.deepseek.com/v1", "https://api.deepseek.com/v1"],
  ["claude", "https://api.anthropic.com/v1/messages", "https://api.anthropic.com"],
  ["gemini_byok", "generativelanguage.googleapis.com/v1beta/models/gemini-3.8-flash:generateContent", "https://generativelanguage.googleapis.com"],
  ["local", "192.168.1.5:1234", "http://192.168.1.5:1234/v1"],
  ["local", "192.168.1.5", "http://192.168.1.5:11434/v1"],
  ["local", "http://tower", "http://tower/v1"],
  ["local", "llm.office.example", "https://llm.office.example/v1"],
  ["local", "1234", "http://localhost:1234/v1"],
  ["local", ":1234", "http://localhost:1234/v1"],
  ["local", "tower:11434/api/tags", "http://tower:11434/v1"],
  ["local", "tower.lan:11434", "http://tower.lan:11434/v1"],
  ["local", "http://127.0.0.1:3000/api/chat/completions", "http://127.0.0.1:3000/api"],
  ["gemini", "https://gateway.test/v1/ai/chat", "https://gateway.test/v1/ai/chat"],
])("%s at %j is asked at %s", (id, typed, address) => expect(providerAddress(id, typed)).toBe(address));
