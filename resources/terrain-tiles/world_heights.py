"""Open heights of the whole world, 30 m apart, in one raster for each degree."""

import math
import os

from osgeo import gdal

gdal.UseExceptions()
# Otherwise GDAL looks for files beside each raster, with a request for each.
gdal.SetConfigOption("GDAL_DISABLE_READDIR_ON_OPEN", "EMPTY_DIR")
# By itself it waits for ever for a server that has gone silent.
gdal.SetConfigOption("GDAL_HTTP_CONNECTTIMEOUT", "30")
gdal.SetConfigOption("GDAL_HTTP_LOW_SPEED_LIMIT", "1")
gdal.SetConfigOption("GDAL_HTTP_LOW_SPEED_TIME", "60")

PUBLIC = "https://copernicus-dem-30m.s3.amazonaws.com"


def raster_address(lon, lat):
    north = f"{'N' if lat >= 0 else 'S'}{abs(lat):02}_00"
    east = f"{'E' if lon >= 0 else 'W'}{abs(lon):03}_00"
    name = f"Copernicus_DSM_COG_10_{north}_{east}_DEM"
    address = f"{os.environ.get('TERRAIN_GLO30_ROOT') or PUBLIC}/{name}/{name}.tif"
    return f"/vsicurl/{address}" if address.startswith("http") else address


def open_world_heights(west, south, east, north):
    """One dataset over the box in degrees, or none where it is all open sea."""
    found = []
    for lat in range(math.floor(south), math.floor(north) + 1):
        for lon in range(math.floor(west), math.floor(east) + 1):
            # Beyond the date line the world goes on at its other side.
            address = raster_address((lon + 180) % 360 - 180, lat)
            try:
                gdal.Open(address)
            except RuntimeError as error:
                # The open sea has no raster; any other failure is one.
                if not any(text in str(error) for text in ("404", "not exist", "No such file")):
                    raise
                continue
            found.append(address)
    return gdal.BuildVRT("", found) if found else None
