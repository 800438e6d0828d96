"""Stands in for the mapping of ground cover: everything is grassland."""

from measured_course import measure

measure("ground.geojson", lambda shape: {"class": "grassland"})
