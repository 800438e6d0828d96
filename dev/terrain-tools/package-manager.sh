#!/bin/sh
# Stands in for the package manager: makes the environment that the launcher asks for
# (create -y -p ENVIRONMENT --file LIST) out of the programs that this system has.
set -e
while [ $# -gt 0 ]; do
  [ "$1" = -p ] && environment=$2
  shift
done
packages=/usr/lib/python3/dist-packages
if [ ! -e /usr/bin/gdalwarp ] || [ ! -e /usr/bin/projinfo ] || [ ! -e $packages/osgeo ]; then
  echo 'The development tools for terrain are missing: apt install gdal-bin python3-gdal proj-bin' >&2
  exit 1
fi
site=$environment/lib/python3.11/site-packages
mkdir -p "$environment/bin" "$environment/share" "$site"
for tool in projinfo gdalinfo gdalsrsinfo gdal_translate gdalwarp gdaldem gdaltransform gdalbuildvrt; do
  echo "Linking $tool"
  ln -s "/usr/bin/$tool" "$environment/bin/$tool"
done
ln -s /usr/bin/python3 "$environment/bin/python"
ln -s /usr/bin/python3 "$environment/bin/python3"
for module in osgeo osgeo_utils numpy; do ln -s "$packages/$module" "$site/$module"; done
# Never all of "share": the launcher trims that folder.
ln -s /usr/share/gdal "$environment/share/gdal"
ln -s /usr/share/proj "$environment/share/proj"
cat > "$environment/bin/pdal" <<'PDAL_PROGRAM'
@PDAL@
PDAL_PROGRAM
chmod +x "$environment/bin/pdal"
echo 'Transaction finished'
