import { webAddressesIn } from "./web-addresses.ts";
import { wordsIn } from "./words-in.ts";

/** From two on, as owners write them. */
const written = [
  "two three four five six seven eight nine ten eleven twelve", "zwei drei vier fünf sechs sieben acht neun zehn elf zwölf", "deux trois quatre cinq six sept huit neuf dix onze douze",
  "dos tres cuatro cinco seis siete ocho nueve diez once doce", "due tre quattro cinque sei sette otto nove dieci undici dodici", "dois três quatro cinco seis sete oito nove dez onze doze",
  "twee drie vier vijf zes zeven acht negen tien elf twaalf", "två tre fyra fem sex sju åtta nio tio elva tolv", "dwa trzy cztery pięć sześć siedem osiem dziewięć dziesięć jedenaście dwanaście",
  "iki üç dört beş altı yedi sekiz dokuz on onbir oniki", "два три четыре пять шесть семь восемь девять десять одиннадцать двенадцать",
].map((words) => words.split(" "));

/** "1.200" is one number. */
const thousands = /(?<=\d)[.,'’ ](?=\d{3}(?!\d))/g;

/** All numbers that stand in a text in digits. "A4" is a name. */
export function numbersIn(text: string): string[] {
  return text.replace(thousands, "").match(/(?<!\p{L})\d+/gu) ?? [];
}

/** The numbers that a text speaks of, in digits or as words. Those of addresses count for none. */
export function numbersSaidIn(text: string): Set<number> {
  const plain = webAddressesIn(text).reduce((rest, address) => rest.replace(address, " "), text).replace(/\S+\.\p{L}{2,}(?:\/\S*)?/gu, " ");
  const words = wordsIn(plain).flatMap((word) => written.map((names) => names.indexOf(word) + 2)).filter((number) => number > 1);
  return new Set([...numbersIn(plain).map(Number), ...words]);
}
