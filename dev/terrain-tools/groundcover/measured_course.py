"""What the stand-ins for measuring ground and water share."""

import argparse
import json
import os
import sys


def measure(result_file, describe):
    """Reads the course, answers each of its shapes with the facts that `describe` gives."""
    parser = argparse.ArgumentParser()
    parser.add_argument("--course", required=True)
    parser.add_argument("--out", required=True)
    given = parser.parse_args()
    with open(given.course, encoding="utf-8") as file:
        course = json.load(file)
    shapes = course.get("features", [course])
    measured = []
    for done, shape in enumerate(shapes, 1):
        facts = {**(shape.get("properties") or {}), **describe(shape)}
        measured.append({"type": "Feature", "geometry": shape.get("geometry"), "properties": facts})
        progress = {"progress": round(done / len(shapes) * 100), "message": f"{done} of {len(shapes)}"}
        print(json.dumps(progress), file=sys.stderr, flush=True)
    with open(os.path.join(given.out, result_file), "w", encoding="utf-8") as file:
        json.dump({"type": "FeatureCollection", "features": measured}, file)
    print(json.dumps({"shapes": len(measured)}))
