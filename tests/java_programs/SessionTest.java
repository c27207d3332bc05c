import com.orvid.pictara.Pictara;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.modules.ModuleRegistry;
import com.orvid.pictara.utils.Configuration;

/** The start and the end of the system, and what belongs to no catalog. */
final class SessionTest {
  public static void main(String[] arguments) {
    Pictara.start();
    Pictara.start();
    PictaraSession session = new PictaraSession();
    assert session.getLanguageID() == Pictara.getLanguageID();
    assert !Pictara.findToken(0).isEmpty();
    Check.fails(0, () -> Pictara.findToken(9));
    Check.fails(28, () -> Pictara.setMaxTools(1001));
    Check.fails(28, () -> Pictara.setToolTimeout(999));
    assert Configuration.getStringValue1("Administrator").equals("pictara");
    assert Configuration.getStringValue1("unknown") == null;
    assert Configuration.getIntegerValue1("unknown") == -1 && !Configuration.getBooleanValue1("unknown");

    int modules = ModuleRegistry.getNativeModules(session).countNativeModules();

    Pictara.stop();
    try {
      session.getLanguageID();
      assert false;
    } catch (IllegalStateException ended) {
      assert ended.getMessage() != null;
    }
    Pictara.start();
    PictaraSession second = new PictaraSession();
    assert second.getLanguageID() == Pictara.getLanguageID();
    assert ModuleRegistry.getNativeModules(second).countNativeModules() == modules && modules > 0;
    Check.fails(8000, session::getLanguageID);
    // The end of the VM stops it.
  }
}
