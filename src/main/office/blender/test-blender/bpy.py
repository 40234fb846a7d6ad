"""As much of Blender's own module as the tests look at. Their scripts change it as a person would change the scene."""

import base64
import contextlib
import os
import tempfile
from types import SimpleNamespace as Record


class Names(list):
    """A list that is also asked for names."""

    def __contains__(self, name):
        return any(item.name == name for item in self)


def new_object(name, kind="MESH", location=(0.0, 0.0, 0.0), parent=None, vertices=8):
    created = Record(name=name, type=kind, location=location, dimensions=(2.0, 2.0, 2.0), parent=parent, hidden=False)
    created.data = Record(vertices=range(vertices)) if kind == "MESH" else Record()
    created.visible_get = lambda view_layer: not created.hidden
    scene.objects.append(created)
    return created


def install_addon(maintainer):
    """Writes the manifest of an enabled extension."""
    folder = os.path.join(repository.directory, "mcp")
    os.makedirs(folder, exist_ok=True)
    with open(os.path.join(folder, "blender_manifest.toml"), "w") as file:
        file.write(f'id = "mcp"\nversion = "1.0.3"\nmaintainer = "{maintainer}"\n')
    context.preferences.addons[:] = [Record(name="bl_ext.user_default.mcp")]


app = Record(version=(5, 1, 0), background=False, online_access=True)
data = Record(filepath="", is_dirty=True, materials=Names(), collections=Names())
scene = Record(name="Scene", frame_current=1, render=Record(engine="BLENDER_EEVEE"), objects=Names())
view_layer = Record(objects=Record(active=None, selected=Names()))
window = Record(scene=scene, view_layer=view_layer)
repository = Record(module="user_default", directory=tempfile.mkdtemp())
context = Record(
    window_manager=Record(windows=[window]),
    scene=scene,
    view_layer=view_layer,
    preferences=Record(addons=Names(), extensions=Record(repos=[repository])),
    temp_override=lambda window: contextlib.nullcontext(),
)

PNG_SIGNATURE = base64.b64decode("iVBORw0KGgo=")


def take_screenshot(filepath, check_existing):
    """As many bytes as the window has points."""
    width, height = window_size
    with open(filepath, "wb") as file:
        file.write(PNG_SIGNATURE.ljust(width * height, b"\0"))


window_size = (1000, 600)
ops = Record(screen=Record(screenshot=take_screenshot))
install_addon("Blender Lab <lab@example.org>")
