"""What is on the shelves."""

from dataclasses import dataclass


@dataclass
class Shelf:
    tea: str
    grams: int

    def take(self, grams: int) -> int:
        taken = min(grams, self.grams)
        self.grams -= taken
        return taken


def running_out(shelves: list[Shelf]) -> list[str]:
    return [shelf.tea for shelf in shelves if shelf.grams < 250]
