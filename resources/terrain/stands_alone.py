"""Fails unless the file is a GeoTIFF that names no other for the smaller copies of its cells.

Surveys come from strangers, and GDAL's tools would read whatever file or address is named there.
Opening alone follows no name yet.
"""

import sys

from osgeo import gdal

gdal.DontUseExceptions()
raster = gdal.OpenEx(sys.argv[1], gdal.OF_RASTER, allowed_drivers=["GTiff"])
if not raster or raster.GetMetadataItem("OVERVIEW_FILE", "OVERVIEWS"):
    sys.exit(1)
