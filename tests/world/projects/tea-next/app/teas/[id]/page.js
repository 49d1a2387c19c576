import { notFound } from "next/navigation";
import teas from "../../../teas.json";

export default async function Tea({ params }) {
  const { id } = await params;
  // The address gives text and the ids are numbers. notFound throws, so the markup below it has a
  // tea.
  const tea = teas.find((one) => one.id === Number(id));
  if (!tea) notFound();
  return <main><h1>{tea.name}</h1><p>€{tea.price}</p></main>;
}
