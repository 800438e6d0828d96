"""Cuts tiles of the world's terrain grid out of a raster of heights.

Writes each tile as 257 x 257 little-endian 32-bit floats in metres, from the north-west
corner eastward, and lists them in tiles.json. Prints "<done>/<total> tiles" on its way.
"""

import argparse
import json
import math
import os
import sys

# Python started in isolation doesn't look for modules beside this file.
sys.dont_write_bytecode = True
sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))

import numpy as np  # noqa: E402
from osgeo import gdal  # noqa: E402

from world_heights import open_world_heights  # noqa: E402

SAMPLES = 257
# Several cutters run at once, and each would take its share of all memory.
gdal.SetCacheMax(32 * 1024 * 1024)


def column_count(level, y):
    rows_per_degree = 1200 / 2**level
    middle = math.radians((y + 0.5) / rows_per_degree)
    # Half up, as the readers of the grid round.
    return max(1, math.floor(360 * rows_per_degree * math.cos(middle) + 0.5))


def tile_bounds(level, y, x):
    """West, south, east and north of the cells around the samples: half a cell more."""
    rows_per_degree = 1200 / 2**level
    columns = column_count(level, y)
    half_x = 360 / columns / (SAMPLES - 1) / 2
    half_y = 1 / rows_per_degree / (SAMPLES - 1) / 2
    return [
        x / columns * 360 - 180 - half_x,
        y / rows_per_degree - half_y,
        (x + 1) / columns * 360 - 180 + half_x,
        (y + 1) / rows_per_degree + half_y,
    ]


def cut_tile(source, key, operation):
    cut = gdal.Warp(
        "",
        source,
        format="MEM",
        dstSRS="EPSG:4326",
        coordinateOperation=operation,
        outputBounds=tile_bounds(*key),
        width=SAMPLES,
        height=SAMPLES,
        outputType=gdal.GDT_Float32,
        dstNodata="nan",
        resampleAlg="bilinear",
        # In cells: on a slope, a shift sideways is a wrong height.
        errorThreshold=0.01,
    )
    return cut.ReadAsArray()


def main():
    parser = argparse.ArgumentParser()
    source = parser.add_mutually_exclusive_group(required=True)
    source.add_argument("--dem")
    source.add_argument("--glo30", nargs="+", type=float, help="the box of the tiles")
    parser.add_argument("--out", required=True)
    parser.add_argument("--level", type=int, required=True)
    parser.add_argument("--only", required=True)
    parser.add_argument("--z-scale", type=float, default=1)
    parser.add_argument("--operation", help="leads from the raster to the world's degrees")
    parser.add_argument("--name", default="tile")
    parser.add_argument("--progress-every", type=int, default=8)
    given = parser.parse_args()

    with open(given.only, encoding="utf-8") as file:
        keys = json.load(file)
    os.makedirs(given.out, exist_ok=True)
    if given.dem:
        ground = gdal.Open(given.dem)
    else:
        boxes = [tile_bounds(*key) for key in keys]
        west, south = (min(box[side] for box in boxes) for side in (0, 1))
        east, north = (max(box[side] for box in boxes) for side in (2, 3))
        ground = open_world_heights(west, south, east, north)

    tiles = []
    for done, key in enumerate(keys, 1):
        level, y, x = key
        name = f"{given.name}_{level}_{y}_{x}.f32"
        if ground:
            heights = cut_tile(ground, key, given.operation) * np.float32(given.z_scale)
        else:
            heights = np.full((SAMPLES, SAMPLES), np.nan)
        if given.glo30:
            # Where the world has no heights, it has the sea.
            heights = np.nan_to_num(heights, nan=0)
        heights.astype("<f4").tofile(os.path.join(given.out, name))
        tiles.append({"file": name, "level": level, "y": y, "x": x})
        if done % given.progress_every == 0 or done == len(keys):
            print(f"{done}/{len(keys)} tiles", flush=True)
    with open(os.path.join(given.out, "tiles.json"), "w", encoding="utf-8") as file:
        json.dump({"tiles": tiles}, file)


if __name__ == "__main__":
    main()
