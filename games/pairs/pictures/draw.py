#!/usr/bin/env python3
"""Draws the .svg files beside it into the game's content. Needs rsvg-convert, of the package librsvg2-bin.

Transparent pixels get the colour of their neighbours: black ones would darken the edges when a picture is scaled."""
import pathlib, struct, subprocess, zlib

folder = pathlib.Path(__file__).parent


def chunks(png):
    at = 8
    while at < len(png):
        size, = struct.unpack(">I", png[at:at + 4])
        yield png[at + 4:at + 8], png[at + 8:at + 8 + size]
        at += size + 12


def read(png):
    parts = list(chunks(png))
    width, height, depth, kind = struct.unpack(">IIBB", parts[0][1][:10])
    if (depth, kind) != (8, 6):
        return None  # nothing is transparent
    data = zlib.decompress(b"".join(body for name, body in parts if name == b"IDAT"))
    rows, before, stride = [], bytearray(width * 4), width * 4
    for y in range(height):
        mode, row = data[y * (stride + 1)], bytearray(data[y * (stride + 1) + 1:(y + 1) * (stride + 1)])
        for i in range(stride):
            a, b, c = (row[i - 4] if i > 3 else 0), before[i], (before[i - 4] if i > 3 else 0)
            nearest = min((abs(b - c), 0, a), (abs(a - c), 1, b), (abs(a + b - 2 * c), 2, c))[2]
            row[i] = row[i] + (0, a, b, (a + b) // 2, nearest)[mode] & 255
        rows.append(row)
        before = row
    return width, height, rows


def write(width, height, rows):
    def chunk(name, body):
        return struct.pack(">I", len(body)) + name + body + struct.pack(">I", zlib.crc32(name + body))
    data = zlib.compress(b"".join(b"\0" + bytes(row) for row in rows), 9)
    head = struct.pack(">IIBBBBB", width, height, 8, 6, 0, 0, 0)
    return b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", head) + chunk(b"IDAT", data) + chunk(b"IEND", b"")


def spread(width, height, rows, steps=3):
    known = {(x, y) for y in range(height) for x in range(width) if rows[y][4 * x + 3]}
    edge = known
    for _ in range(steps):
        found = {}
        for x, y in edge:
            for near in ((x - 1, y), (x + 1, y), (x, y - 1), (x, y + 1)):
                if 0 <= near[0] < width and 0 <= near[1] < height and near not in known:
                    found[near] = rows[y][4 * x:4 * x + 3]
        for (x, y), colour in found.items():
            rows[y][4 * x:4 * x + 3] = colour
        known |= found.keys()
        edge = found.keys()


for source in sorted(folder.glob("*.svg")):
    png = subprocess.run(["rsvg-convert", source], check=True, capture_output=True).stdout
    if picture := read(png):
        spread(*picture)
        png = write(*picture)
    (folder.parent / "content/pictures" / (source.stem + ".png")).write_bytes(png)
