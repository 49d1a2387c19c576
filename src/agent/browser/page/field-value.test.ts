import { expect, it } from "vitest";
import { fieldValue } from "./field-value.ts";

it.each([
  ["date", "2027-01-05", ["2027-01-05", "2027/1/5", "5.1.2027", "05. 01. 2027", "5 January 2027", "Tuesday, January 5th, 2027", "5 Jan. 2027"]],
  ["date", "2027-01-25", ["25/01/2027", "01/25/2027", "25-1-2027"]],
  ["date", "", ["01/05/2027", "5 Janvember 2027", "tomorrow", "5.1.27"]],
  ["time", "14:00", ["14:00", "2 pm", "2:00 PM", "2 p.m.", "14h00", "14 Uhr", "14:00:00"]],
  ["time", "00:30", ["12:30 am", "0:30"]],
  ["time", "", ["14", "soon", "14 pm"]],
  ["datetime-local", "2027-01-05T14:00", ["2027-01-05T14:00", "2027-01-05 14:00", "January 5, 2027 at 2 pm", "5.1.2027, 14:00"]],
  ["datetime-local", "", ["2027-01-05", "01/05/2027 14:00", "2027-01-05T14:00Z"]],
  ["month", "2027-01", ["2027-01", "January 2027", "01/2027"]],
  ["week", "2027-W05", ["2027-W05", "week 5, 2027", "KW 5/2027"]],
  ["number", "6.5", ["6.5", "6,5", " 6.5 "]],
  ["number", "", ["1,234", "6 people"]],
])("fills a %s field with %j for each way to write it", (type, value, texts) => {
  expect(texts.map((text) => fieldValue(type, text))).toEqual(texts.map(() => value));
});
