import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { ownersSentences } from "../../../tests/world/readings/owners-sentences.ts";
import { beginsWithStop, saysHold, saysStop } from "./closed-words.ts";

it("knows in each language how somebody stops the work, with and without accents", () => {
  const orders = [
    "Stop!", "Stopp bitte", "Nein, halt!", "hör bitte auf", "HÖR AUF", "Arrête tout", "arrete tout stp", "¡Para ya!", "Detente, por favor", "Fermati subito", "Pare agora", "Stop nu",
    "Hou op", "Przestań!", "Зупинись, будь ласка", "Остановись", "останови все", "DURDUR", "Hemen dur", "止まって", "やめてください。", "停下来！", "快停下", "멈춰!",
  ];
  expect(orders.filter((text) => !saysStop(text))).toEqual([]);
  const waits = ["Wait!", "um hold on a second pls", "that’s enough", "nvm", "Warte kurz", "Einen Moment bitte", "Attends une minute", "Laisse tomber", "Un momento", "Basta così", "Só um minuto", "Wacht even", "Poczekaj chwilę", "Зачекай", "Подожди минутку", "Bir dakika", "ちょっと待って", "等一下", "잠깐만요", "Warte, stopp!"];
  expect(waits.filter((text) => saysStop(text) || !saysHold(text))).toEqual([]);
});

it("takes nothing else for that", () => {
  const others = [
    "No", "Nein", "nicht", "не надо", "不要", "Don't", "Stop?", "Halt mich auf dem Laufenden", "Para Ana", "Wait for Ana", "stop talking", "Enough boxes for 20", "Moment der Wahrheit", "Alt text", "Pause the campaign",
    "Basta con tres", "Para mañana", "Dur durak", "停车场", "取消订单", "Stop and Shop", "Un minuto de silencio", "ok", "Sim, agora", "Ya", "Не сейчас", "Jetzt",
  ];
  expect(others.filter((text) => saysHold(text) || beginsWithStop(text))).toEqual([]);
  const misread = Object.values(ownersSentences).flat().filter(([text, , { interrupts = false }, { alsoRight } = {}]) =>
    (saysHold(text) || beginsWithStop(text)) && !interrupts && !alsoRight?.interrupts?.includes(true));
  expect(misread).toEqual([]);
});

it("hears the stop before a reason", () => {
  expect(["Stop! That is the wrong Ana", "Stopp, nicht über PayPal", "Arrête, c'est la mauvaise adresse"].filter((text) => !beginsWithStop(text))).toEqual([]);
  expect(["Stop the ads", "Wait, who is that?", "Para: ana@x.test"].filter(beginsWithStop)).toEqual([]);
});

it("reads 200 kB of hostile text quickly", () => {
  for (const piece of [" ", "\n", "no, ", "stop ", "moment ", "!"]) {
    const text = `stop ${piece.repeat(200_000 / piece.length)}`;
    expect(isQuick(() => [text, text.slice(0, 59)].some((said) => saysHold(said) || beginsWithStop(said))), JSON.stringify(piece)).toBe(true);
  }
});
