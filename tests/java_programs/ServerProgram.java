import java.io.IOException;
import java.net.ServerSocket;
import java.nio.file.Path;

/** A catalog server that works in a folder of its own. The password of its administrator is "secret". */
record ServerProgram(Process process, String address) {
  static ServerProgram start(Path folder) throws IOException, InterruptedException {
    String program = System.getProperty("server");
    Process setting = new ProcessBuilder(program, "--folder", folder.toString(), "--set-password").start();
    try (var input = setting.getOutputStream()) {
      input.write("secret\n".getBytes());
    }
    assert setting.waitFor() == 0;
    String port;
    try (ServerSocket probe = new ServerSocket(0)) {
      port = String.valueOf(probe.getLocalPort());
    }
    Process server = new ProcessBuilder(program, "--folder", folder.toString(), "--port", port).start();
    String line = server.inputReader().readLine();
    assert line != null && line.endsWith(port) : line;
    return new ServerProgram(server, "127.0.0.1:" + port);
  }
}
