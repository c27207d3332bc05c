"""Cards for cameras. They have no number of their own, and only this process and its children see them mounted."""
import os
import subprocess
import sys

SLOT = "/media/card"
ENTERED = "EVERYDAY_HAS_CARDS"


def enter_own_view():
    """Starts this program again in it. Without the right to mount, people have no cards."""
    if ENTERED in os.environ: return
    unshare = ["unshare", "--mount"] + ([] if os.geteuid() == 0 else ["--map-root-user"])
    trial = subprocess.run([*unshare, "mount", "-t", "tmpfs", "none", "/media"], capture_output=True)
    allowed = trial.returncode == 0
    os.environ[ENTERED] = "1" if allowed else ""
    if allowed: os.execvp("unshare", [*unshare, sys.executable, *sys.argv])


def available(): return bool(os.environ.get(ENTERED))


def make(folders):
    subprocess.run(["mount", "-t", "tmpfs", "none", "/media"], check=True)
    os.mkdir(SLOT)
    for folder in folders:
        folder.mkdir(parents=True)
        subprocess.run(["mount", "-t", "tmpfs", "/dev/card", folder], check=True)


def destroy(folders):
    for folder in folders: subprocess.run(["umount", folder], check=True)


def insert(folder): subprocess.run(["mount", "--bind", folder, SLOT], check=True)


def remove(): subprocess.run(["umount", SLOT], check=True)
