import type { Texts } from "../texts.ts";

/** Signing in, registration and account. */
export const account = {
  loginRegister: ["Đăng ký", "Sign up"],
  loginForgot: ["Quên mật khẩu", "Forgot password"],
  loginTitle: ["Đăng nhập Tavri", "Sign in to Tavri"],
  demoLogin: ["Dùng bản demo, không cần mạng", "Use demo mode, no network"],
  logout: ["Đăng xuất", "Sign out"],
  loginUsername: ["Tên đăng nhập", "Username"],
  loginPassword: ["Mật khẩu", "Password"],
  loginSubmit: ["Đăng nhập", "Sign in"],
  loginSubmitting: ["Đang đăng nhập…", "Signing in…"],
  loginMfaHint: [
    "Tài khoản này bật xác thực hai bước. Nhập mã trong ứng dụng xác thực.",
    "This account uses two-step verification. Enter the code from your authenticator app.",
  ],
  loginMfaCode: ["Mã 6 số", "6-digit code"],
  loginMfaRecovery: ["Mã khôi phục", "Recovery code"],
  loginMfaUseRecovery: ["Dùng mã khôi phục", "Use a recovery code"],
  loginMfaUseCode: ["Dùng mã 6 số", "Use the 6-digit code"],
  loginBack: ["Quay lại", "Back"],
  registerTitle: ["Tạo tài khoản KORVO", "Create a KORVO account"],
  registerHint: [
    "Mật khẩu từ 10 ký tự. Mã xác minh sẽ gửi về email của bạn.",
    "Password of 10 characters or more. A verification code goes to your email.",
  ],
  registerFullName: ["Họ tên", "Full name"],
  registerEmail: ["Email", "Email"],
  registerPassword: ["Mật khẩu (từ 10 ký tự)", "Password (10+ characters)"],
  registerSubmit: ["Gửi mã xác minh", "Send verification code"],
  registerHaveAccount: ["Đã có tài khoản? Đăng nhập", "Already have an account? Sign in"],
  registerCode: ["Mã 6 số", "6-digit code"],
  registerCodeHint: ["Nhập mã vừa gửi tới", "Enter the code sent to"],
  forgotTitle: ["Đặt lại mật khẩu", "Reset your password"],
  forgotHint: [
    "Nhập tên đăng nhập hoặc email. Nếu tài khoản đã gắn email, mã đặt lại sẽ được gửi tới đó.",
    "Enter your username or email. If the account has an email, a reset code will be sent there.",
  ],
  forgotIdentity: ["Tên đăng nhập hoặc email", "Username or email"],
  forgotSubmit: ["Tiếp tục", "Continue"],
  forgotCodeHint: [
    "Nhập mã trong email và mật khẩu mới. Mọi phiên đăng nhập cũ sẽ bị thu hồi.",
    "Enter the code from your email and a new password. All existing sessions will be revoked.",
  ],
  forgotNewPassword: ["Mật khẩu mới (từ 10 ký tự)", "New password (10+ characters)"],
  sessionExpired: [
    "Phiên đăng nhập đã hết hạn. Hãy đăng nhập lại để tiếp tục — công việc chưa lưu vẫn còn trong tài liệu đang mở.",
    "Your session expired. Sign in again to continue — unsaved work is still in the open document.",
  ],
  modeLabel: ["Chế độ sử dụng", "Usage mode"],
  modePersonal: ["Cá nhân", "Personal"],
  modeOrg: ["Tổ chức", "Organization"],
} satisfies Texts;
