"""Fails unless the file is a raster of the given format that has all its cells in itself.

Surveys come from strangers, and GDAL's tools would read whatever other file or address is named there.
"""

import sys

from osgeo import gdal

gdal.DontUseExceptions()
kind, path = sys.argv[1:]
raster = gdal.OpenEx(path, gdal.OF_RASTER, allowed_drivers=[kind])
# For the smaller copies of its cells. Opening alone doesn't follow that name yet.
if not raster or raster.GetMetadataItem("OVERVIEW_FILE", "OVERVIEWS"):
    sys.exit(1)
# Only this format may keep the cells themselves in another file.
if kind == "HFA" and set(raster.GetFileList()) - {path, f"{path}.aux.xml"}:
    sys.exit(1)
