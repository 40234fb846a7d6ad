"""Takes the place of Blender with its add-on: runs the code that it gets, each request over a connection of its own."""

import contextlib
import io
import json
import os
import socket
import sys
import traceback

# As in the body of a class: functions don't see what stands beside them.
NAMES_APART = "--names-apart" in sys.argv


def run(code, strict):
    names = {"__name__": "__main__"}
    found = {} if NAMES_APART else names
    said, warned = io.StringIO(), io.StringIO()
    reply = {"status": "ok"}
    with contextlib.redirect_stdout(said), contextlib.redirect_stderr(warned):
        try:
            exec(code, names, found)
            reply["result"] = found.get("result", {})
            if strict:
                json.dumps(reply, allow_nan=False)
        except Exception:
            reply = {"status": "error", "message": traceback.format_exc()}
    return json.dumps({**reply, "stdout": said.getvalue(), "stderr": warned.getvalue()}, default=str)


with socket.create_server(("127.0.0.1", 0)) as server:
    print(json.dumps({"port": server.getsockname()[1], "pid": os.getpid()}), flush=True)
    while True:
        connection, _ = server.accept()
        with connection:
            received = b""
            while b"\0" not in received and (chunk := connection.recv(65536)):
                received += chunk
            if b"\0" not in received:
                continue
            request = json.loads(received[: received.index(b"\0")])
            with contextlib.suppress(OSError):
                connection.sendall(run(request["code"], request["strict_json"]).encode() + b"\0")
