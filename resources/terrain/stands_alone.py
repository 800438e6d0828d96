"""Answers as JSON what the cells of a raster are. Fails unless it is of the given format and has them all in itself.

Surveys come from strangers, and GDAL's tools would read whatever other file or address is named there.
"""

import json
import mmap
import re
import sys

from osgeo import gdal

gdal.DontUseExceptions()
# The files that a reference system names are opened as soon as it is read.
gdal.SetConfigOption("GDAL_GEOREF_SOURCES", "NONE")
kind, path = sys.argv[1:]
if kind == "HFA":
    # This format's is read all the same. Only files have names with slashes in it.
    with open(path, "rb") as file, mmap.mmap(file.fileno(), 0, access=mmap.ACCESS_READ) as content:
        if re.search(rb"_(?i:COORDSYS),\..{17}[^\0]*[/\\]", content, re.DOTALL):
            sys.exit(1)
raster = gdal.OpenEx(path, gdal.OF_RASTER, allowed_drivers=[kind])
# For the smaller copies of its cells. Opening alone doesn't follow that name yet.
if not raster or raster.GetMetadataItem("OVERVIEW_FILE", "OVERVIEWS"):
    sys.exit(1)
# Only this format may keep the cells themselves in another file.
if kind == "HFA" and set(raster.GetFileList()) - {path, f"{path}.aux.xml"}:
    sys.exit(1)
# With a quote in it, a name there would pass for more of the reference system once GDAL reads its own copy.
place = raster.GetSpatialRef()
if place and '\\"' in place.ExportToPROJJSON():
    sys.exit(1)
band = raster.GetRasterBand(1)
facts = {
    "size": [raster.RasterXSize, raster.RasterYSize],
    "bytes": raster.RasterXSize * raster.RasterYSize * raster.RasterCount * gdal.GetDataTypeSize(band.DataType) // 8,
    "type": gdal.GetDataTypeName(band.DataType),
    "colour": gdal.GetColorInterpretationName(band.GetColorInterpretation()),
    "unit": band.GetUnitType(),
    "block": band.GetBlockSize(),
    "scale": band.GetScale(),
    "offset": band.GetOffset(),
}
print(json.dumps(facts, allow_nan=False))
