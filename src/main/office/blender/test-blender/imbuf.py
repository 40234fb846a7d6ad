"""Blender's module for pictures, for those that the test's `bpy` takes."""

import bpy


class Picture:
    def __init__(self, size):
        self.size = size

    def resize(self, size, method):
        self.size = tuple(size)

    def free(self):
        pass


def load(path):
    return Picture(bpy.window_size)


def write(picture, filepath):
    width, height = picture.size
    with open(filepath, "wb") as file:
        file.write(bpy.PNG_SIGNATURE.ljust(width * height, b"\0"))
