/*
 * Answers at /cart, since a folder in parentheses adds nothing to the address.
 */
import { Button } from "@/components/Button";

export default function Cart() {
  return <Button label="Pay" />;
}
