import com.orvid.pictara.Asset;
import com.orvid.pictara.InputDataStream;
import com.orvid.pictara.PictaraSession;
import java.io.FileInputStream;
import java.io.IOException;

/** Reads a file byte by byte. Each method answers how many bytes it has found. */
final class ByteReading {
  private ByteReading() {}

  static int readAsset(String path) {
    InputDataStream data = new Asset(new PictaraSession(), path, null).openInputDataStream();
    int length = 0;
    while (data.read() >= 0) ++length;
    data.close();
    return length;
  }

  static int readFile(String path) throws IOException {
    int length = 0;
    try (FileInputStream data = new FileInputStream(path)) {
      while (data.read() >= 0) ++length;
    }
    return length;
  }
}
