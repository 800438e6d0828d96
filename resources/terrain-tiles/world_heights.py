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


def moved_east(raster, degrees):
    west, width, _, north, _, height = raster.GetGeoTransform()
    west += degrees
    east, south = west + width * raster.RasterXSize, north + height * raster.RasterYSize
    return gdal.Translate("", raster, format="VRT", outputBounds=[west, north, east, south])


def open_world_heights(west, south, east, north):
    """One dataset over the box in degrees, or none where it is all open sea.

    A box across the date line goes on beyond 180 or -180 degrees, and so does the dataset.
    """
    found = []
    for lat in range(math.floor(south), math.floor(north) + 1):
        for lon in range(math.floor(west), math.floor(east) + 1):
            # Beyond the date line the world goes on at its other side.
            own_lon = (lon + 180) % 360 - 180
            address = raster_address(own_lon, lat)
            try:
                flags = gdal.OF_RASTER | gdal.OF_VERBOSE_ERROR
                raster = gdal.OpenEx(address, flags, allowed_drivers=["GTiff"])
            except RuntimeError as error:
                # The open sea has no raster; any other failure is one.
                if not any(text in str(error) for text in ("code: 404", "not exist", "No such file")):
                    raise
                continue
            # GDAL would take smaller copies of the cells from any file of this machine, and tiles are for everybody.
            if raster.GetMetadataItem("OVERVIEW_FILE", "OVERVIEWS"):
                raise RuntimeError("The heights of the world name another file")
            found.append(raster if lon == own_lon else moved_east(raster, lon - own_lon))
    return gdal.BuildVRT("", found) if found else None
