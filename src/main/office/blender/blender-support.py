"""What Orvanta asks of Blender. It stands ahead of each call, after a line that says who the add-on's MAKER is."""

import base64
import json
import math
import os
import tempfile

import bpy

REPOSITORY = "user_default"
EXTENSION = "mcp"

SMALLEST_PICTURE_PX = 200


def identify():
    return {
        "application": "blender",
        "pid": os.getpid(),
        "version": list(bpy.app.version),
        "background": bpy.app.background,
        "online": bpy.app.online_access,
        "addon": working_addon(),
    }


def probe():
    with open(os.environ["ORVANTA_BLENDER_PROBE_OUTPUT"], "w", encoding="utf-8") as file:
        json.dump(identify(), file)


def working_addon():
    """None when it is switched off, or another maker's extension has its name."""
    import tomllib

    preferences = bpy.context.preferences
    module = f"bl_ext.{REPOSITORY}.{EXTENSION}"
    # Blender leaves an add-on switched off that can't start, as this one without online access.
    if bpy.app.online_access and module not in preferences.addons:
        return None
    for repository in preferences.extensions.repos:
        if repository.module != REPOSITORY:
            continue
        try:
            with open(os.path.join(repository.directory, EXTENSION, "blender_manifest.toml"), "rb") as file:
                manifest = tomllib.load(file)
        except (OSError, ValueError):
            continue
        if MAKER in str(manifest.get("maintainer")):
            return {"module": module, "version": str(manifest.get("version"))}
    return None


def scene(offset, limit, max_chars):
    """The open scene with as many of its objects as fit."""
    # The add-on runs its calls between events, when no window is the current one.
    place = next(iter(bpy.context.window_manager.windows), bpy.context)
    shown, layer = place.scene, place.view_layer
    objects = list(shown.objects)
    active = layer.objects.active
    page = {
        "file": os.path.basename(bpy.data.filepath) or None,
        "dirty": bpy.data.is_dirty,
        "scene": shown.name,
        "frame": shown.frame_current,
        "engine": shown.render.engine,
        "active": active.name if active else None,
        "total": len(objects),
        "offset": offset,
        "nextOffset": None,
    }
    names = {"selected": layer.objects.selected, "materials": bpy.data.materials, "collections": bpy.data.collections}
    for key, items in names.items():
        page[key] = fitting((item.name for item in items), max_chars // 10)
        if len(page[key]) < len(items):
            page[f"{key}NotListed"] = len(items) - len(page[key])
    described = (describe(item, layer) for item in objects[offset : offset + limit])
    page["objects"] = fitting(described, max_chars - len(json.dumps(page)) - 100)
    end = offset + len(page["objects"])
    if end < len(objects):
        page["nextOffset"] = end
    return page


def describe(item, layer):
    return {
        "name": item.name,
        "type": item.type,
        "location": rounded(item.location),
        "dimensions": rounded(item.dimensions),
        "parent": item.parent.name if item.parent else None,
        "hidden": not item.visible_get(view_layer=layer),
        "vertices": len(item.data.vertices) if item.type == "MESH" else None,
    }


def rounded(vector):
    """JSON has no sign for what isn't finite."""
    return [round(value, 4) if math.isfinite(value) else None for value in vector]


def fitting(items, max_chars):
    """Those of the first items that fit together."""
    kept = []
    for item in items:
        max_chars -= len(json.dumps(item)) + 2
        if max_chars < 0:
            break
        kept.append(item)
    return kept


def screenshot(max_bytes):
    """The first window as a PNG, made smaller until it fits."""
    windows = bpy.context.window_manager.windows
    if bpy.app.background or len(windows) == 0:
        return {"failed": "no_window"}
    import imbuf

    with tempfile.TemporaryDirectory() as folder:
        path = os.path.join(folder, "window.png")
        with bpy.context.temp_override(window=windows[0]):
            bpy.ops.screen.screenshot(filepath=path, check_existing=False)
        picture = imbuf.load(path)
        try:
            while (size := os.path.getsize(path)) > max_bytes:
                scale = min(0.9, math.sqrt(max_bytes / size))
                sides = [int(side * scale) for side in picture.size]
                if max(sides) < SMALLEST_PICTURE_PX:
                    return {"failed": "too_large"}
                picture.resize(sides, method="BILINEAR")
                imbuf.write(picture, filepath=path)
        finally:
            picture.free()
        with open(path, "rb") as file:
            return {"png": base64.b64encode(file.read()).decode("ascii")}


# An add-on may run code like the body of a class, where functions don't see what stands beside them.
globals().update(locals())
