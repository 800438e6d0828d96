#!/usr/bin/python3
"""Stands in for PDAL: reads uncompressed LAS files and makes rasters of them.

Knows the few commands and stages that the launcher's terrain programs use.
"""

import json
import re
import struct
import sys

import numpy as np
from osgeo import gdal, osr

gdal.UseExceptions()


class Cloud:
    def __init__(self, path):
        with open(path, "rb") as file:
            data = file.read()
        if data[:4] != b"LASF":
            sys.exit(f"PDAL: readers.las: {path} is no LAS file.")
        header_size, start, records = struct.unpack_from("<HII", data, 94)
        form, size = struct.unpack_from("<BH", data, 104)
        if form & 0x80:
            sys.exit("PDAL: readers.las: This development program reads no compressed points.")
        count = struct.unpack_from("<I", data, 107)[0] or struct.unpack_from("<Q", data, 247)[0]
        scale = np.array(struct.unpack_from("<3d", data, 131))
        offset = np.array(struct.unpack_from("<3d", data, 155))
        raw = np.frombuffer(data, np.uint8, count * size, start).reshape(count, size)
        self.xyz = raw[:, :12].copy().view("<i4") * scale + offset
        kinds = raw[:, 15] & 31 if form < 6 else raw[:, 16]
        self.kinds = kinds.astype(int)
        self.wkt = ""
        at = header_size
        for _ in range(records):
            user = data[at + 2 : at + 18].rstrip(b"\0")
            record, length = struct.unpack_from("<HH", data, at + 18)
            if user == b"LASF_Projection" and record == 2112:
                self.wkt = as_wkt(data[at + 54 : at + 54 + length].rstrip(b"\0").decode())
            at += 54 + length


def as_wkt(text):
    """GDAL opens whatever a text may be the name of, as it does for the real program."""
    if "[" in text:
        return text
    system = osr.SpatialReference()
    return system.ExportToWkt() if system.SetFromUserInput(text) == 0 else ""


def find_ground(cloud):
    """Marks the lowest points of every small square, and those hardly above them."""
    cells = np.floor(cloud.xyz[:, :2] / 4).astype(int)
    _, cell = np.unique(cells, axis=0, return_inverse=True)
    cell = cell.ravel()
    lowest = np.full(cell.max() + 1, np.inf)
    np.minimum.at(lowest, cell, cloud.xyz[:, 2])
    cloud.kinds = np.where(cloud.xyz[:, 2] < lowest[cell] + 1.5, 2, 1)


def write_raster(cloud, stage):
    numbers = [float(text) for text in re.findall(r"-?[\d.]+(?:e-?\d+)?", stage["bounds"])]
    west, east, south, north = numbers
    cell = stage["resolution"]
    width, height = round((east - west) / cell), round((north - south) / cell)
    total = np.zeros((height, width))
    weights = np.zeros((height, width))
    x = (cloud.xyz[:, 0] - west) / cell - 0.5
    y = (north - cloud.xyz[:, 1]) / cell - 0.5
    for across in (-1, 0, 1):
        for down in (-1, 0, 1):
            column, row = np.round(x).astype(int) + across, np.round(y).astype(int) + down
            away = np.hypot(column - x, row - y)
            near = (away <= 2**0.5) & (column >= 0) & (row >= 0) & (column < width) & (row < height)
            weight = 1 / np.maximum(away[near], 1e-6)
            np.add.at(total, (row[near], column[near]), weight * cloud.xyz[near, 2])
            np.add.at(weights, (row[near], column[near]), weight)
    nodata = stage["nodata"]
    result = np.full((height, width), nodata, np.float32)
    result[weights > 0] = (total[weights > 0] / weights[weights > 0]).astype(np.float32)
    raster = gdal.GetDriverByName("GTiff").Create(
        stage["filename"], width, height, 1, gdal.GDT_Float32
    )
    if cloud.wkt:
        system = osr.SpatialReference()
        system.SetFromUserInput(cloud.wkt)
        raster.SetProjection(system.ExportToWkt())
    raster.SetGeoTransform([west, cell, 0, north, 0, -cell])
    raster.GetRasterBand(1).SetNoDataValue(nodata)
    raster.GetRasterBand(1).WriteArray(result)


def write_cloud(cloud, path):
    """As the newest form of LAS, in millimetres and without a reference system."""
    offset = np.floor(cloud.xyz.min(axis=0)) if len(cloud.xyz) else np.zeros(3)
    highest, lowest = (
        (cloud.xyz.max(axis=0), cloud.xyz.min(axis=0)) if len(cloud.xyz) else (offset, offset)
    )
    records = np.zeros((len(cloud.xyz), 30), np.uint8)
    whole = np.round((cloud.xyz - offset) * 1000).astype("<i4")
    records[:, :12] = whole.view(np.uint8).reshape(len(cloud.xyz), 12)
    records[:, 16] = cloud.kinds
    header = bytearray(375)
    header[:4] = b"LASF"
    header[24:26] = bytes([1, 4])
    struct.pack_into("<HII", header, 94, len(header), len(header), 0)
    struct.pack_into("<BH", header, 104, 6, 30)
    struct.pack_into("<3d", header, 131, *[0.001] * 3)
    struct.pack_into("<3d", header, 155, *offset)
    struct.pack_into("<6d", header, 179, *np.column_stack([highest, lowest]).ravel())
    struct.pack_into("<Q", header, 247, len(cloud.xyz))
    with open(path, "wb") as file:
        file.write(header + records.tobytes())


def run_pipeline(stages):
    cloud = None
    for stage in stages:
        kind = stage["type"]
        if kind == "readers.las":
            cloud = Cloud(stage["filename"])
            cloud.wkt = stage.get("override_srs", cloud.wkt)
        elif kind == "filters.assign":
            cloud.kinds[:] = 0
        elif kind == "filters.smrf":
            find_ground(cloud)
        elif kind == "filters.range":
            kept = cloud.kinds == 2
            cloud.xyz, cloud.kinds = cloud.xyz[kept], cloud.kinds[kept]
        elif kind == "writers.gdal":
            write_raster(cloud, stage)
        elif kind == "writers.las":
            write_cloud(cloud, stage["filename"])
        elif kind != "filters.outlier":
            sys.exit(f"PDAL: Couldn't create {kind} stage of type '{kind}'.")


def main():
    command, *rest = sys.argv[1:] or ["--version"]
    if command == "pipeline":
        given = json.load(sys.stdin)
        run_pipeline(given if isinstance(given, list) else given["pipeline"])
    elif command == "info" and "--stats" in rest:
        kinds = sorted({int(kind) for kind in Cloud(rest[-1]).kinds})
        statistic = {"name": "Classification", "values": kinds}
        print(json.dumps({"stats": {"statistic": [statistic]}}))
    else:
        print("pdal 0 (development stand-in)")


if __name__ == "__main__":
    main()
