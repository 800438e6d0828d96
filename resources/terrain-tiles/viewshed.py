"""Measures which ground is seen from a course.

`detail` is the seen ground near enough to make out objects on it, `horizon` all of it. Each is
told as a ring round the course, with the area inside and the farthest distance.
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
from osgeo import gdal, osr  # noqa: E402

from world_heights import open_world_heights  # noqa: E402

CELL = 30
EYE_HEIGHT = 1.7
DIRECTIONS = 72


def tell(progress, message):
    print(json.dumps({"progress": round(progress), "message": message}), file=sys.stderr, flush=True)


def place_of(observer):
    """Observers are [lon, lat] or records with such fields."""
    if isinstance(observer, dict):
        return float(observer.get("lon", observer.get("lng"))), float(observer["lat"])
    return float(observer[0]), float(observer[1])


def beside(lon, other):
    """The same longitude, told from the other's side of the date line."""
    return other + (lon - other + 180) % 360 - 180


def local_system(lon, lat):
    system = osr.SpatialReference()
    system.ImportFromProj4(f"+proj=aeqd +lat_0={lat} +lon_0={lon} +datum=WGS84 +units=m")
    return system


def heights_around(lon, lat, reach):
    """A raster in metres round the place; the sea and the unknown lie at 0."""
    degrees = reach / 111320
    across = degrees / max(0.05, math.cos(math.radians(abs(lat) + degrees)))
    side = 2 * math.ceil(reach / CELL) * CELL
    source = open_world_heights(lon - across, lat - degrees, lon + across, lat + degrees)
    system = local_system(lon, lat)
    if source is None:
        cells = side // CELL
        raster = gdal.GetDriverByName("MEM").Create("", cells, cells, 1, gdal.GDT_Float32)
        raster.SetGeoTransform([-side / 2, CELL, 0, side / 2, 0, -CELL])
        raster.SetProjection(system.ExportToWkt())
        return raster
    raster = gdal.Warp(
        "",
        source,
        format="MEM",
        dstSRS=system.ExportToWkt(),
        outputBounds=[-side / 2, -side / 2, side / 2, side / 2],
        xRes=CELL,
        yRes=CELL,
        outputType=gdal.GDT_Float32,
        resampleAlg="bilinear",
        warpOptions=["INIT_DEST=0"],
    )
    return raster


def seen_ground(raster, places, given):
    """How far from the nearest place each cell is seen; endless where it isn't."""
    side = raster.RasterXSize
    middles = (np.arange(side) + 0.5 - side / 2) * CELL
    distances = np.full((side, side), np.inf, np.float32)
    for done, (x, y) in enumerate(places):
        tell(10 + 85 * done / len(places), f"{done} of {len(places)} points")
        view = gdal.ViewshedGenerate(
            srcBand=raster.GetRasterBand(1),
            driverName="MEM",
            targetRasterName="view",
            creationOptions=[],
            observerX=x,
            observerY=y,
            observerHeight=EYE_HEIGHT,
            targetHeight=given.object_height_m,
            visibleVal=255,
            invisibleVal=0,
            outOfRangeVal=0,
            noDataVal=-1,
            dfCurvCoeff=0.85714,
            mode=gdal.GVM_Edge,
            maxDistance=given.radius_m,
        )
        # The answer covers only the part of the raster within reach.
        left, _, _, top, _, _ = view.GetGeoTransform()
        column = round((left + side * CELL / 2) / CELL)
        row = round((side * CELL / 2 - top) / CELL)
        seen = view.ReadAsArray() == 255
        rows, columns = slice(row, row + seen.shape[0]), slice(column, column + seen.shape[1])
        away = np.hypot(middles[columns][None, :] - x, -middles[rows][:, None] - y)
        part = distances[rows, columns]
        np.minimum(part, np.where(seen, away, np.inf), out=part)
    return distances


def ring_round(seen, margin, course_reach, to_degrees, course_lon):
    """The seen ground's farthest points in every direction, joined round the course."""
    side = seen.shape[0]
    rows, columns = np.nonzero(seen)
    x = (columns + 0.5 - side / 2) * CELL
    y = (side / 2 - rows - 0.5) * CELL
    reach = np.hypot(x, y)
    sector = ((np.arctan2(y, x) / (2 * np.pi) * DIRECTIONS).round().astype(int)) % DIRECTIONS
    farthest = np.full(DIRECTIONS, course_reach)
    np.maximum.at(farthest, sector, reach)
    farthest += margin
    angles = np.arange(DIRECTIONS) / DIRECTIONS * 2 * np.pi
    xs, ys = farthest * np.cos(angles), farthest * np.sin(angles)
    area = abs(np.sum(xs * np.roll(ys, -1) - np.roll(xs, -1) * ys)) / 2
    ring = [
        [round(beside(lon, course_lon), 6), round(lat, 6)]
        for lon, lat, _ in to_degrees.TransformPoints(np.column_stack([xs, ys]).tolist())
    ]
    return {
        "ring": [*ring, ring[0]],
        "areaKm2": round(area / 1e6, 3),
        "maxM": round(float(farthest.max())),
    }


def main():
    parser = argparse.ArgumentParser()
    parser.add_argument("--observers", required=True)
    parser.add_argument("--out", required=True)
    parser.add_argument("--radius-m", type=float, default=10000)
    parser.add_argument("--readable-m", type=float, default=2500)
    parser.add_argument("--object-height-m", type=float, default=8)
    parser.add_argument("--margin-m", type=float, default=100)
    given = parser.parse_args()

    with open(given.observers, encoding="utf-8") as file:
        observers = [place_of(observer) for observer in json.load(file)]
    lons, lats = zip(*observers)
    # A course may lie on both sides of the date line.
    lons = [beside(lon, lons[0]) for lon in lons]
    lon, lat = beside((min(lons) + max(lons)) / 2, 0), (min(lats) + max(lats)) / 2
    degrees = osr.SpatialReference()
    degrees.ImportFromEPSG(4326)
    system = local_system(lon, lat)
    for each in (degrees, system):
        each.SetAxisMappingStrategy(osr.OAMS_TRADITIONAL_GIS_ORDER)
    to_metres = osr.CoordinateTransformation(degrees, system)
    places = [place[:2] for place in to_metres.TransformPoints([list(each) for each in observers])]
    course_reach = max(math.hypot(x, y) for x, y in places)

    tell(0, "Reading the heights round the course")
    raster = heights_around(lon, lat, course_reach + given.radius_m + CELL)
    tell(10, "Measuring what is seen")
    # Points of one cell see the same.
    distinct = {(math.floor(x / CELL), math.floor(y / CELL)): (x, y) for x, y in places}
    distances = seen_ground(raster, list(distinct.values()), given)
    to_degrees = osr.CoordinateTransformation(system, degrees)
    reach = (given.margin_m, course_reach, to_degrees, lon)
    result = {
        "observers": len(observers),
        "settings": {
            "radiusM": given.radius_m,
            "readableM": given.readable_m,
            "objectM": given.object_height_m,
            "marginM": given.margin_m,
        },
        "detail": ring_round(distances <= given.readable_m, *reach),
        "horizon": ring_round(distances <= given.radius_m, *reach),
    }
    with open(given.out, "w", encoding="utf-8") as file:
        json.dump(result, file)
    tell(100, "Measured")


if __name__ == "__main__":
    main()
