"""Stands in for the reading of tree crowns: a small wood in the middle of the box.

Each crown is longitude and latitude as doubles, then radius and height as floats.
"""

import argparse
import json
import math
import os
import struct

parser = argparse.ArgumentParser()
parser.add_argument("--bbox", nargs=4, type=float, required=True)
parser.add_argument("--out", required=True)
parser.add_argument("--all-crowns", action="store_true")
given = parser.parse_args()
west, south, east, north = given.bbox
with open(os.path.join(given.out, "crowns.bin"), "wb") as file:
    for number in range(200):
        angle, reach = number * 2.4, math.sqrt(number / 200) * 0.3
        lon = (west + east) / 2 + (east - west) * reach * math.cos(angle)
        lat = (south + north) / 2 + (north - south) * reach * math.sin(angle)
        file.write(struct.pack("<ddff", lon, lat, 2 + number % 4, 8 + number % 11))
print(json.dumps({"covered": True, "readMs": 12, "crowns": 200}))
