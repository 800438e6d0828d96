"""Fills the gaps of a raster of heights from the cells around them, so many cells far."""

import sys

from osgeo import gdal

gdal.UseExceptions()
path, reach = sys.argv[1:]
raster = gdal.OpenEx(path, gdal.OF_UPDATE)
gdal.FillNodata(raster.GetRasterBand(1), None, float(reach), 0, callback=gdal.TermProgress_nocb)
raster.FlushCache()
