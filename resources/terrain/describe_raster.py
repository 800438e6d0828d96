"""Describes a GeoTIFF in the words of gdalinfo; with "checksum", reads all its cells.

Surveys come from strangers. GDAL would read whatever file or address a GeoTIFF names as its smaller
copy, so one that names any is refused before that, and no tool ever gets to see it.
"""

import json
import sys

from osgeo import gdal

gdal.DontUseExceptions()
path, *wanted = sys.argv[1:]
raster = gdal.OpenEx(path, gdal.OF_RASTER, allowed_drivers=["GTiff"])
if not raster or raster.GetMetadataItem("OVERVIEW_FILE", "OVERVIEWS"):
    sys.exit("no GeoTIFF that holds all its cells itself")
described = gdal.Info(
    raster, format="json", showMetadata=False, computeChecksum="checksum" in wanted
)
print(json.dumps(described))
