"""What scripts import in Blender."""
