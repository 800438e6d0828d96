"""Stands in for the reading of the water's edges: every bank is reeds."""

from measured_course import measure

measure("edges.geojson", lambda shape: {"edge": "reeds"})
