from pathlib import Path

print(len(Path("stock/boxes.csv").read_text().splitlines()) - 1)
