"""A disk that fails while a program reads or writes its catalogs. The other half is failing_disk.cpp."""
import errno
import mmap
import struct
from collections import namedtuple

from hypothesis import strategies as st

Fault = namedtuple("Fault", "error writes call milliseconds")
faults = st.builds(Fault, st.sampled_from(["EIO", "ENOSPC", "ESTALE"]), st.booleans(), st.integers(1, 120),
                   st.sampled_from([0, 1000]))
NEVER = 2**31 - 1


class FailingDisk:
    def __init__(self, file, library):
        layout = "=iiiii"
        file.write_bytes(bytes(struct.calcsize(layout)))
        with file.open("r+b") as opened: self.plan = mmap.mmap(opened.fileno(), 0)
        self.layout = struct.Struct(layout)
        self.opening = 0  # So many reads does it take to open a small catalog.
        self.environment = {"LD_PRELOAD": str(library), "FAILING_DISK": str(file)}

    def learn_opening(self, open_catalog):
        self.fail(Fault("EIO", False, NEVER, 0))
        open_catalog()
        self.opening = self.layout.unpack_from(self.plan)[-1]
        self.fail(None)

    def fail(self, fault):
        """From its call on, and mostly after the catalog has been opened. Without a fault, the disk works."""
        first = min(NEVER, fault.call + (0 if fault.writes else max(0, self.opening - 10))) if fault else 0
        values = (getattr(errno, fault.error), fault.writes, first, fault.milliseconds, 0) if fault else [0] * 5
        self.layout.pack_into(self.plan, 0, *values)
