import com.orvid.pictara.GUID;
import com.orvid.pictara.MultiCatalogCollection;
import com.orvid.pictara.Records;
import java.sql.Connection;
import java.sql.DriverManager;
import java.sql.PreparedStatement;
import java.sql.ResultSet;
import java.sql.SQLException;

/** Reads one text of every record. Each method answers how many characters it has found. */
final class FieldReading {
  private static PreparedStatement query;

  private FieldReading() {}

  static int readOneByOne(Records records, int[] ids, GUID field) {
    int length = 0;
    for (int id : ids) {
      length += ((String) records.getRecordByID(id).getFields1().getFieldByID1(field).getValue()).length();
    }
    return length;
  }

  static int readAtOnce(MultiCatalogCollection collection, GUID[] fields) {
    return collection.getRecordFieldValues1(fields).getData().length;
  }

  static void fillSqlite(String file, int[] ids, String text) throws SQLException {
    Connection database = DriverManager.getConnection("jdbc:sqlite:" + file);
    database.setAutoCommit(false);
    database.createStatement().execute("CREATE TABLE records (id INTEGER PRIMARY KEY, name TEXT)");
    try (PreparedStatement insertion = database.prepareStatement("INSERT INTO records VALUES (?, ?)")) {
      for (int id : ids) {
        insertion.setInt(1, id);
        insertion.setString(2, text);
        insertion.execute();
      }
    }
    database.commit();
    query = database.prepareStatement("SELECT name FROM records WHERE id = ?");
  }

  static int readSqlite(int[] ids) throws SQLException {
    int length = 0;
    for (int id : ids) {
      query.setInt(1, id);
      try (ResultSet found = query.executeQuery()) {
        length += found.getString(1).length();
      }
    }
    return length;
  }
}
